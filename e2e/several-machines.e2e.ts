/*
 * Lets two simulated machines, VR1 and TK2, take turns in one editor and checks what a switch
 * keeps and what it ends. A road made by machineRoad starts the app and offers the steps shared
 * with other tests; pressAt acts at a machine itself, as a person beside it would. The tests must
 * run in this order: the job that the first leaves running on TK2 is finished by the second, and
 * the connections of the second are used by the third. Phones and pads differ in some steps, hence
 * the branches on screen.
 */
import { expect, test } from 'vitest'
import { setParameters } from './editor'
import { pressAt, pressBack, stateOf, untilStarted } from './harness'
import { machineRoad } from './machine-road'

const road = machineRoad('VR1', 20, 'pad', ['TK2'])
const { screen, tap, told, shot } = road

/**
 * Places in road.app.machines, where the machine of the road comes before the additional one.
 */
const VR1 = 0
const TK2 = 1
/**
 * Gives back a polling expectation, so callers add the matcher and await it. The state is asked
 * for anew on each try.
 */
const stateAt = (machine: number, part: string) =>
  expect.poll(async () => (await stateOf(road.app.machines[machine]))[part])

const connectDialog = () => road.app.page.getByRole('dialog', { name: 'Connect machine' })
const question = () => road.app.page.getByRole('dialog', { name: 'Switch machine?' })

/**
 * Machines without a driver are known but not connected. The empty array makes flatMap leave them
 * out, and the order of the list is kept.
 */
const connectedModels = () =>
  road.app.page.evaluate(() => DE.deviceManager.machines.flatMap(({ model, driver }) => (driver ? model.id : [])))

/** Picks a machine in the dialog over the open page; the user is asked before another model takes over. */
async function turnTo(model: string) {
  // On a phone the button for machines lies behind Settings, on a pad it is in reach at once.
  if (screen === 'phone') await tap('Settings')
  await tap(/^(Connect|Switch) machine$/)
  await connectDialog().getByRole('button', { name: model }).tap()
  await question().getByRole('button', { name: 'Switch machine' }).tap()
  await tap('Done')
  await shot(`turned-to-${model}`)
}

async function frame() {
  await tap('Process')
  await road.tapSheet('Framing')
  await stateAt(VR1, 'activity').toBe('framing')
}

/** Has the machine in use work for minutes, and leaves it to that. */
async function startJob(index = TK2) {
  const { page, machines } = road.app
  // Factor 1 keeps the job going while the test turns to the other machine. A later press with
  // factor 1000 brings it to its end.
  await pressAt(machines[index], { action: 'speed', factor: 1 })
  await tap(/^(Send to machine|Start)$/)
  // VR1 raises one more question before a job, which TK2 does not.
  if (index === VR1) await tap('Start anyway')
  await told('Ready to start')
  if (screen === 'phone') await tap('OK')
  // The page only makes the job ready; it begins with the press at the machine.
  await pressAt(machines[index], { action: 'start' })
  await told('Processing')
  await tap('Minimize')
  await page.waitForURL(/#\/editor/)
}

test('machines take turns while one works; a frame ends with its machine or its project', async () => {
  const { page } = road.app
  await road.openEditor()
  await road.draw([60, 60, 30, 30])
  await frame()
  // A phone stops the frame by hand here. On a pad it still runs, and the switch to TK2 has to end
  // it.
  if (screen === 'phone') {
    await road.tapSheet('Stop framing')
    await road.closeSheet()
  }
  await turnTo('TK2')
  await road.closeSheet()
  await stateAt(VR1, 'activity').toBe(null)

  await setParameters(page, 'shape', { power: 40, speed: 2, repeat: 10 })
  await tap('Process')
  await road.tapSheet('Process')
  await tap('Got it')
  await startJob()
  await shot('at-work')
  await turnTo('VR1')
  await road.closeSheet()
  // Unlike a frame, a job goes on when another machine is taken into use.
  await stateAt(TK2, 'state').toBe('working')
  await frame()
  await shot('framing')

  await pressBack(page)
  await pressBack(page)
  await tap('Save')
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).last().tap()
  await page.waitForURL(/#\/main/)
  // Leaving the project has ended the second frame, although VR1 was not switched away from.
  await stateAt(VR1, 'activity').toBe(null)

  // While no project is open, nothing is lost and nobody is asked.
  await tap(/^(Connect|Switch) machine$/)
  await connectDialog().getByRole('button', { name: 'TK2' }).tap()
  await tap('Done')
  await stateAt(TK2, 'state').toBe('working')
  await page.locator('.project-card').first().tap()
  await page.waitForURL(/#\/editor/)
  // Pads bring back the machine that was closed meanwhile, and keep the other one.
  await expect.poll(() => page.evaluate(() => DE.deviceManager.extId)).toBe('VR1')
  await expect.poll(connectedModels).toEqual(screen === 'pad' ? ['VR1', 'TK2'] : ['TK2'])
  expect(road.app.errors).toEqual([])
})

test('another laser is asked about, and who declines keeps what he has typed', async () => {
  const { page } = road.app
  const power = () =>
    page.evaluate(() => {
      // The first element of the page stands for the rest. Its power is read for the kind of
      // processing it is set to at the moment.
      const [{ data, processingType }] = DE.processingValues.copyPage().displays.values()
      return data[processingType].parameter.customize!.power
    })
  const press = (action: object) => pressAt(road.app.machines[TK2], action)
  // The job left over from the test before runs a thousand times faster now and is over soon.
  await press({ action: 'speed', factor: 1000 })
  await stateAt(TK2, 'state').toBe('idle')
  // Its end is shown although the other one has a job as well.
  await setParameters(page, 'shape', { power: 40, speed: 1 })
  await tap('Process')
  await road.tapSheet('Process')
  await startJob(VR1)
  await turnTo('TK2')
  await told('Job complete')
  await pressAt(road.app.machines[VR1], { action: 'cancel' })
  await tap(/^(Confirm|Done)$/)
  await page.waitForURL(/#\/editor/)
  // 41 differs from the 40 set before and marks what the user typed: it must outlive a refusal and
  // be gone after a switch.
  await setParameters(page, 'shape', { power: 41 })
  // The laser head is changed first and the connection dropped afterwards, so TK2 comes back with
  // another laser and the question is raised.
  await press({ action: 'head', value: '20' })
  await press({ action: 'drop' })
  await question().waitFor()
  await shot('question')
  await question().getByRole('button', { name: 'Cancel' }).tap()
  await shot('declined')
  expect(await power()).toBe(41)
  // Declining leaves TK2 unconnected, and VR1 stays as it was.
  await expect.poll(connectedModels).toEqual(['VR1'])

  await tap('Connect machine')
  await connectDialog().getByRole('button', { name: 'TK2' }).tap()
  // The same question comes when the machine is picked by hand, and a refusal must again change
  // nothing.
  await question().getByRole('button', { name: 'Cancel' }).tap()
  expect(await power()).toBe(41)
  await expect.poll(connectedModels).toEqual(['VR1'])
  await connectDialog().getByRole('button', { name: 'TK2' }).tap()
  await question().getByRole('button', { name: 'Switch machine' }).tap()
  await tap('Done')
  await expect.poll(connectedModels).toEqual(['VR1', 'TK2'])
  expect(await power()).not.toBe(41)

  // What is ready for one laser must not be sent to another one.
  await setParameters(page, 'shape', { power: 40 })
  await tap('Process')
  await road.tapSheet('Process')
  await page.waitForURL(/#\/process/)
  await press({ action: 'head', value: '10' })
  await press({ action: 'drop' })
  await question().getByRole('button', { name: 'Switch machine' }).tap()
  // Agreeing to the other laser leads from the process page back to the editor.
  await page.waitForURL(/#\/editor/)
  await shot('end')
  expect(road.app.errors).toEqual([])
})

test('flames at a machine are told by its name while another one is in use, also after a break of its connection and a new start', async () => {
  const { page } = road.app
  await setParameters(page, 'shape', { power: 40, speed: 2, repeat: 10 })
  await tap('Process')
  await road.tapSheet('Process')
  await startJob()
  await turnTo('VR1')
  await pressAt(road.app.machines[TK2], { action: 'drop' })
  await page.getByText('Connection to Simulated TK2 lost').waitFor()
  await shot('lost')
  // The connection comes back without any action by the user, which takes a while, hence the
  // longer timeout.
  await expect.poll(connectedModels, { timeout: 10_000 }).toEqual(['VR1', 'TK2'])

  // The page asks before it is left while a job runs. The handler has to be in place before the
  // reload, which would otherwise wait for an answer.
  page.once('dialog', (question) => void question.accept())
  await page.reload()
  await untilStarted(page)
  await expect.poll(connectedModels, { timeout: 20_000 }).toEqual(['VR1', 'TK2'])
  // Both machines are connected again, and the one in use is still VR1, not the one that works.
  expect(await page.evaluate(() => DE.deviceManager.extId)).toBe('VR1')
  await pressAt(road.app.machines[TK2], { action: 'fault', word: 'err:flameCheck' })
  // The message carries the name because the fault is at TK2, not at the machine in use.
  await page.getByText('Simulated TK2: Flame detected!').waitFor()
  await shot('flame')
  expect(road.app.errors).toEqual([])
})
