import {
  followJob,
  frameSettings,
  makePrograms,
  prepareJob,
  sendRun,
  type Design,
  type Machine,
  type Model,
  type ElementValues,
  type PageForm,
  type KeptWithPage,
} from '@lathmere/framework'

/** Designs and jobs for tests. */

export const forever = new AbortController().signal

interface SquareOptions {
  mode: string
  form?: PageForm
  x: number
  y: number
  type?: string
  /** How it is processed; a laser's usual values without them. */
  values?: ElementValues
  customData?: KeptWithPage
}

const ENGRAVED = { power: 50, speed: 80, repeat: 1 }

/** A square of 10 mm. */
export const squareDesign = (
  { forms }: Pick<Model<any, any>, 'forms'>,
  { mode, form, x, y, type = 'VECTOR_ENGRAVING', values = ENGRAVED, customData }: SquareOptions,
): Design => ({
  mode,
  form: { ...forms[mode], ...form },
  customData,
  layerOrder: [],
  items: [
    {
      id: 'square',
      x,
      y,
      width: 10,
      height: 10,
      type: 'PATH',
      layerTag: 'a',
      path: `M${x} ${y}H${x + 10}V${y + 10}H${x}Z`,
    },
  ],
  displays: new Map([
    [
      'square',
      {
        processingType: type,
        processIgnore: false,
        data: { [type]: { materialType: 'customize', parameter: { customize: { ...values } } } },
      },
    ],
  ]),
})

/** Its corners, as they are found on the bed. */
export const squareOutline = (x: number, y: number) => [x, y, x + 10, y, x + 10, y + 10, x, y + 10, x, y]

/** The road of a job until its machine waits for the button. */
export async function sendDesign(machine: Machine<any, any>, page: Design): Promise<void> {
  const prepared = await prepareJob(machine, page, 'burn', forever)
  const job = await makePrograms(machine, prepared, frameSettings(machine), forever)
  followJob(machine, await sendRun(machine, job, 0, { signal: forever, onProgress: () => undefined }))
}
