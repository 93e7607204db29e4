/*
 * Builds a variant of the plain ZZ1 model by spreading it and replacing the phone camera settings,
 * the screens and `connect`. The driver keeps what the plain `connect` returns and gains a
 * `markBurner`, which talks to the machine through its own table of calls. Moving, measuring and
 * sending each await `ready` first, so connection and lid are checked anew for every one of these
 * steps.
 */
import { connected, passChecks, type Check, type MarkBurner, type Model } from '@lathmere/framework'
import { Button, Popup } from '@lathmere/kit'
import { defineComponent, h } from 'vue'
import { deviceConfig as plainConfig, model as plain } from './model'

/** The made-up machine as one whose marks calibrate the phone's camera, which then takes pictures of its bed. */

const CALLS = {
  lid: { url: '/lid', read: ({ isOpen }: { isOpen: boolean }) => isOpen },
  head: { url: '/head', method: 'post' },
  height: { url: '/height', read: ({ height }: { height: number }) => height },
  room: { url: '/room' },
} as const

/** What users of this machine look at before it burns. */
const CheckPanel = defineComponent({
  props: ['machine', 'isForCamera'],
  emits: ['passed', 'close'],
  setup: (_props, { emit }) => {
    const content = () =>
      h(Button, { type: 'primary', block: true, onClick: () => emit('passed') }, () => 'All heads fit')
    return () =>
      h(Popup, { show: true, position: 'bottom', teleport: 'body', 'onUpdate:show': () => emit('close') }, content)
  },
})

const HeadCalibration = defineComponent({ setup: () => () => h('p', 'Its head is calibrated here') })

export const model: Model = {
  ...plain,
  phoneCamera: { modes: ['LASER_PLANE'], help: '', corners: '0,0;1200,0;0,1200;1200,1200' },
  screens: { CheckPanel, PhoneCalibrate: HeadCalibration },
  connect(machine, link) {
    const calls = link.calls(CALLS)
    const lid: Check = {
      name: 'lid',
      // Asks the machine on each check instead of keeping an answer; `read` reduces the reply to
      // `isOpen`, so true, an open lid, is what refuses.
      refuses: () => calls.lid(),
      explain: ({ app }) => app.showToast('tool.hw2.Tips_close_lid'),
    }
    const ready = () => passChecks(machine, [connected, lid])
    const markBurner: MarkBurner = {
      async moveTo(place) {
        await ready()
        await calls.head({ data: place })
      },
      async measure() {
        await ready()
        return calls.height()
      },
      readPower: async () => Number(machine.info.power),
      offsetAt: () => ({ x: 0, y: 0 }),
      async send(path, transfer) {
        await ready()
        // The answer is not looked at, so only a rejected call keeps the upload below from
        // starting.
        await calls.room()
        await link.upload(path, transfer, { url: '/job', around: { head: 'M3\n', tail: '' } })
      },
    }
    // `markBurner` is added beside the plain driver's members, so ordinary jobs still go through
    // the plain `send`.
    return { ...plain.connect(machine, link), markBurner }
  },
}

export const deviceConfig = plainConfig
