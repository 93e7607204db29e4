import type { Machine } from '@lathmere/framework'
import type { FlatbedDriver, FlatbedInfo } from '../flatbed/info'

export interface Nl1Info extends FlatbedInfo {
  /** Way from the laser to the blade (mm). */
  readonly bladeX?: number
  readonly bladeY?: number
  /** Brightness of the light over the bed (%). */
  readonly fillLight?: number
  readonly beepEnable?: boolean
  /** Jobs that it offers without the application. */
  readonly offlineSelectKeys?: readonly string[]
}

/** Tools that work in the head's place. */
export type Tool = 'Laser' | 'Knife'

/** Its camera learns anew how it sees the bed: marks are burnt, found on a photo, and what they tell is kept. */
export interface CameraCalibration {
  /** Sends the marks for the camera, which wait for the button. */
  burnCameraMarks(): Promise<void>
  /** The path of a photo as the camera would have taken it before it was pushed, and the grid that now holds. */
  findCameraMarks(): Promise<{ picture: string; grid: string }>
  /** Keeps the grid by which all later photos are laid straight. */
  keepGrid(grid: string): Promise<unknown>
  /** Finds a print of this size on the bed: where the blade's area has to begin for it, and how askew it lies. */
  findPrint(size: { width: number; height: number }): Promise<{ angle: number; x: number; y: number }>
}

export interface Nl1Driver extends FlatbedDriver, CameraCalibration {
  /** A program by which the machine is set; it waits for the button. */
  sendTest(program: string, tool: Tool): Promise<void>
  /** Measures how high lies what is on the bed, and where along the bed the top of a cylinder is (mm). */
  measureTop(): Promise<{ height: number; y: number }>
  /** Sets the place from which the blade's axis counts (mm). */
  setBladeBase(base: number): Promise<unknown>
  /** Returns a part to how it has left the factory. */
  reset(part: 'blade' | 'camera'): Promise<unknown>
}
export type Nl1 = Machine<Nl1Info, Nl1Driver>
