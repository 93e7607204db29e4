/*
 * Pins down the text that the driver writes for the machines and what it makes of their answers.
 * Heads, tails and jog lines are compared as written, since an empty line counts as much as a
 * filled one. Answers on the cable are read by their place in a list. Words of a machine go
 * through readStatusWord with the flags carried from one to the next, and settledState turns the
 * result into the state that is shown.
 */
import { expect, test } from 'vitest'
import { TK1_AREAS, TK2_AREAS, TK3_AREAS } from './areas'
import { CABLE } from './calls'
import { jobParams, startPointOf } from './job-params'
import { framingLine, jogLines, lowLightCommand } from './motion'
import { TK1_PROCESS, TK3_PROCESS } from './process-settings'
import { readStatusWord, settledState, type StatusScene } from './words'
import { elementHead, jobHead, jobTail } from './templates'

// Only a job from the origin ends with M28. A start at the head goes back to its own point with
// G0, and a frame from the origin does neither.
test.each([
  ['job from the head', false, true, 'M207 S1\nM106 S0', 'G92 X60Y45', 'G0 X60Y45', ''],
  ['job from the origin', false, false, 'M207 S1\nM106 S0', 'G90', '', 'M28'],
  ['framing from the head', true, true, 'M207 S0\nM106 S1', 'G92 X60Y45', 'G0 X60Y45', ''],
  ['framing from the origin', true, false, 'M207 S0\nM106 S1', 'G90', '', ''],
])('head and tail of a %s', (_, isFraming, isRelative, pointers, origin, end, home) => {
  // The expected point is the centre of the rectangle: 10 + 100 / 2 = 60 and 20 + 50 / 2 = 45.
  const startPoint = isRelative ? startPointOf({ left: 10, top: 20, width: 100, height: 50 }, 4) : undefined
  const area = { width: 410.2, height: 387.5 }
  expect(jobHead({ isFraming, isCrossOn: isFraming, ...area, typeCommand: 'M101', startPoint })).toBe(
    `# tk2 HEAD\nM17 S1\n${pointers}\nM205 X410.2 Y387.5\nM101\n${origin}\nG0 F9600\nG1 F1000\n`,
  )
  // No lowLightPower is given, so the line after M18 stays empty. A G0 or M28 that isn't needed
  // leaves an empty line as well, which keeps the tail at seven lines in every row.
  expect(jobTail({ startPoint, returnsToOrigin: !isRelative && !isFraming })).toBe(
    `# END\n# tk2 TAIL\nG90\n${end}\nM18\n\n${home}\n`,
  )
})

test('heads of pictures and lines', () => {
  expect(elementHead('tk1', true, true)).toBe('# tk1 BITMAP HEAD\nM4\n# motion_start\n')
  expect(elementHead('tk2', false, false)).toBe('\n# tk2 VECTOR HEAD\n\n# motion_start\nG90\n')
})

// In the first four rows the frame lies 16 further in X than the job: 0 against -16 for a relative
// start, 16 against 0 for an absolute one. The last two rows get no shift, because of gMode 1 or
// power 2, though redCrossOffsetY is still -21.8.
test.each([
  [{ gMode: 0, power: 10 }, 'relative', false, [-16, -21.8]],
  [{ gMode: 0, power: 10 }, 'relative', true, [0, -21.8]],
  [{ gMode: 0, power: 10 }, 'absolute', true, [16, -21.8]],
  [{ gMode: 0, power: 10 }, 'absolute', false, [0, 0]],
  [{ gMode: 1, power: 10 }, 'relative', false, [0, 0]],
  [{ gMode: 0, power: 2 }, 'relative', true, [0, 0]],
])('%o, starting %s, framing %s, is shifted by %o', (head, processStartPoint, isFrame, [x, y]) => {
  const params = jobParams({
    page: { mode: 'LASER_PLANE', form: { processStartPoint } },
    area: { width: 426, height: 403 },
    process: TK1_PROCESS,
    info: { redCrossOffsetX: 0, redCrossOffsetY: -21.8, ...head },
    isFrame,
  })
  expect(params.offset).toEqual({ x, y })
  // The transform carries the opposite sign, so a shift of -21.8 becomes 21.8. Without `|| 0` a
  // shift of 0 would turn into -0, which toEqual tells apart from 0.
  expect(params.transform?.[1]).toEqual({ originalKey: 'P2', targetKey: 'Y', factor: 1, offset: -y || 0 })
  expect(params).toMatchObject({ accel: head.power === 2 ? 500 : 2500, size: { w: 426, h: 403 } })
  expect(params).not.toHaveProperty('rotateMultiple')
})

test('commands that move the head and switch its light', () => {
  const jog = {
    distance: 20,
    moveSpeed: 50,
    area: { width: 426, height: 403 },
    isRotary: false,
    typeCommand: 'M102 S0.6',
  }
  // M101 stands here although typeCommand is M102 S0.6, because this jog is not rotary.
  const start = 'M17 S1\nM207 S0\nM106 S1\nM205 X426 Y403\nM101\nG92 X0 Y0\nG90\n'
  // The speed is written times sixty, 50 as F3000. With the cross on, the head moves at S0 and no
  // M9 follows.
  expect(jogLines({ ...jog, direction: 'right', isCrossOn: true })).toBe(`${start}G1 X20 F3000 S0\nM18\n`)
  expect(jogLines({ ...jog, direction: 'top', isCrossOn: false, lightPower: 30 })).toMatch(
    /G1 Y-20 F3000 S30\nM18\n\nM9 S30 N9007199254740991 \n$/,
  )
  // With a rotary axis the same direction gives Y20 instead of Y-20, and typeCommand is written.
  expect(jogLines({ ...jog, direction: 'top', isCrossOn: false, isRotary: true })).toMatch(/M102 S0.6\n(.*\n)+G1 Y20 /)
  expect(framingLine('M17 S1\nM18\n')).toBe('M206 : M17 S1:M18:\n')
  expect(lowLightCommand(false, 30)).toBe('M9 S0 N0')
})

test('answers on the cable', () => {
  const info = ['S2', 'V1', 'X0 Y20', 'SN', '', 'X-1.5', 'N1', 'N0', 'My TK', 'N3']
  expect(CABLE.about.read(info)).toEqual({
    gMode: 2,
    version: 'V1',
    power: 20,
    snCode: 'SN',
    redCrossOffsetX: -1.5,
    redCrossOffsetY: 0,
    moveStop: 1,
    limitSwitch: 0,
    name: 'My TK',
    flameAlarmSensitivity: 3,
  })
  // Power is the number after Y, so X20 alone yields none, and empty answers add no values.
  expect(CABLE.about.read(['', '', 'X20'])).toEqual({})
  // An empty answer counts as a key that is in.
  expect(['S0', '', 'S1'].map((answer) => CABLE.hasKey.read(answer))).toEqual([true, true, false])
  expect(CABLE.networks.read('N3 "A" "Café 2" "A"')).toEqual(['A', 'Café 2'])
  expect(CABLE.networks.read('')).toEqual([])
})

const scene: StatusScene = { isSerial: false, isFraming: false, isJogging: false, currentStatus: 'START_PROCESS' }

// A stop or a fault outlasts the idle word: err:limitCheck sets errorSeen, so ok:IDLE settles as
// cancelled. WORK_PREPARED and ok:WORKING_OFFLINE clear both flags, and the next job starts
// afresh.
test.each<[string, string, Partial<StatusScene>]>([
  ['WORK_PREPARED ok:WORKING_ONLINE ok:PAUSING ok:WORKING_ONLINE ok:IDLE', 'FINISH_PROCESS', {}],
  ['M314 N3 | ok:IDLE', 'CANCEL_PROCESS', {}],
  ['err:limitCheck ok:IDLE', 'CANCEL_PROCESS', {}],
  ['err:limitCheck ok:IDLE WORK_PREPARED', 'BEFORE_START', {}],
  ['WORK_STOPED ok:WORKING_OFFLINE', 'START_PROCESS', {}],
  ['ok:IDLE ok ok512', 'FINISH_PROCESS', { isSerial: true }],
])('"%s" ends as %s', (words, expected, more) => {
  let flags = { stopRequested: false, errorSeen: false, isStreaming: false }
  let last = ''
  // M314 N3 has a space within it, so its row is split at the bars instead.
  for (const word of words.includes('|') ? words.split(' | ') : words.split(' ')) {
    const outcome = readStatusWord(word, flags, { ...scene, ...more })
    flags = outcome.flags
    // Words without a state, such as err:limitCheck or ok512, change at most the flags and leave
    // the last state standing.
    if (outcome.state) last = settledState(outcome.state, flags)
  }
  expect(last).toBe(expected)
})

test('what a word does besides', () => {
  // One object can serve all calls below, since readStatusWord works on a copy of the flags.
  const flags = { stopRequested: false, errorSeen: false, isStreaming: true }
  const read = (word: string, more: Partial<StatusScene> = {}) => readStatusWord(word, flags, { ...scene, ...more })
  // The machine's own cancel puts the light off even while framing, whereas our WORK_STOPED
  // doesn't. Neither stops the sending during a frame.
  expect(read('M314 N3', { isFraming: true }).effects).toEqual(['noteCancel', 'lightOff'])
  expect(read('WORK_STOPED', { isFraming: true }).effects).toEqual(['noteCancel'])
  expect(read('WORK_STOPED').effects).toEqual(['noteCancel', 'lightOff', 'stopSending'])
  expect(read('ok:TMP_ERROR').error).toBeUndefined()
  // The heat alarm needs the cable and a fitting status, here START_PROCESS from the scene. Over
  // the network the same word is a fault without an alarm.
  expect(read('ok:TMP_ERROR', { isSerial: true }).error).toMatchObject({ canBeIgnored: false })
  expect(read('start:workingOnline', { isSerial: true, currentStatus: 'BEFORE_START' }).effects).toEqual(['streamJob'])
})

test('work areas and powers of the models', () => {
  const sizeOf = ({ data, base }: typeof TK1_AREAS, key: string) => {
    // A key that isn't in the list gets the base area, so a missing entry shows up as wrong
    // numbers and not as an exception.
    const { width, height, scaleMode } = data.find((area) => area.key === key) ?? base
    return [width, height, scaleMode]
  }
  expect(sizeOf(TK1_AREAS, 'LASER_PLANE040')).toEqual([424, 400, undefined])
  expect(sizeOf(TK1_AREAS, 'SUPER_LASER_PLANE120')).toEqual([432, 930, undefined])
  expect(sizeOf(TK1_AREAS, 'SUPER_LASER_PLANE110')).toEqual([432, 930, 'width'])
  expect(sizeOf(TK2_AREAS, 'SUPER_LASER_PLANE140')).toEqual([430, 909, 'width'])
  expect(sizeOf(TK3_AREAS, 'SCREEN_PRINT20')).toEqual([427, 387.5, undefined])
  expect(sizeOf(TK3_AREAS, 'SCREEN_PRINT22')).toEqual([427, 378.5, undefined])
  expect([TK1_AREAS, TK2_AREAS, TK3_AREAS].map(({ data }) => data.length)).toEqual([40, 60, 60])
  expect(TK1_PROCESS.timeConfig('LASER_CYLINDER', 2)).toMatchObject({ vectorAccel: 330, bitmapAccel: 400 })
  expect(TK3_PROCESS.powerMapOffset['5']).toEqual({ x: 16.8, y: 0 })
})
