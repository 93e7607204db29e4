import { ROTATE_MODE } from '@/common/enums'

type ModeData = Record<string, any>
export type DistanceCheckErrorType = 'Focal length is empty' | 'Thickness is empty' | 'Catch data is empty'

/** A distance that the machine needs was not entered. */
export class DeviceDistanceCheckError extends Error {
  override readonly name = 'DeviceDistanceCheckError'

  constructor(readonly errorType: DistanceCheckErrorType) {
    super(errorType)
  }
}

export const DISTANCE_MESSAGES: Record<DistanceCheckErrorType, string> = {
  'Focal length is empty': 'device.process.focal_length_is_empty',
  'Thickness is empty': 'device.process.thickness_is_empty',
  'Catch data is empty': 'device.process.catch_data_empty',
}

const isEmpty = (value: unknown) => value === undefined || value === null || value === ''

function need(errorType: DistanceCheckErrorType, value: unknown): void {
  if (isEmpty(value)) throw new DeviceDistanceCheckError(errorType)
}

const needFocalLength = ({ focalLength }: ModeData) => need('Focal length is empty', focalLength)
const needThickness = ({ thickness }: ModeData) => need('Thickness is empty', thickness)
const needPerimeter = ({ rotaryAttachmentType = ROTATE_MODE.ROLLER, perimeter }: ModeData) => {
  if (rotaryAttachmentType === ROTATE_MODE.CATCH) need('Catch data is empty', perimeter)
}

type Rule = (data: ModeData, mode: string) => void
const onPlaneOrElse =
  (onPlane: Rule): Rule =>
  (data, mode) => {
    if (mode === 'LASER_PLANE') return onPlane(data, mode)
    needFocalLength(data)
    if (mode === 'LASER_CYLINDER') needPerimeter(data)
  }

const RULES: Record<string, Rule> = {
  BZ1: needFocalLength,
  NL1(data, mode) {
    if (mode === 'KNIFE_CUT') return
    if (mode === 'LASER_CYLINDER' || mode === 'PASS_THROUGH') needFocalLength(data)
    else needThickness(data)
  },
  NL3(data, mode) {
    if (mode === 'LASER_PLANE' || mode === 'LASER_CYLINDER') need('Focal length is empty', data.focalLen)
  },
  HW1(data, mode) {
    if (mode === 'LASER_PLANE') needThickness(data)
    if (mode === 'LASER_CYLINDER') needPerimeter(data)
  },
  HW2: onPlaneOrElse(needThickness),
  HW3: onPlaneOrElse(needThickness),
}

/** Throws for the first distance that the model needs in this mode and does not have. Zero is a distance. */
export function checkDistances(model: string, mode: string, data: ModeData = {}): void {
  RULES[model]?.(data, mode)
}
