/**
 * Everything that the algorithm kit can be asked: the page calls it, the host answers. Names and the order of the
 * parameters are those of the bridge, which other hosts speak too. Lengths are in mm, speeds in mm/min, times in s.
 */
export interface KitCalls {
  // Programs

  genGCode(
    inputDir: string,
    outputFile: string,
    routine: string,
    manifestName: string,
    /** The tool, for the routine of knives and pens: 1 rotary knife, 2 drag knife, 3 pen, 4 press, 5 disc. */
    toolType: number,
    /** File for the tool's path in the preview, or "". */
    previewPath: string,
  ): KitAnswer<{ gcode: string }>
  /** Ends the program that is being written to this file, or all that are being made. */
  genGCodeCancel(outputFile?: string): void
  svgJsonToPng(list: string, folder: string): KitAnswer
  /** All but the program is ignored. */
  estimatedTime(
    program: string,
    type?: unknown,
    workingType?: unknown,
    dir?: string,
    motionVersion?: unknown,
  ): KitAnswer<{ time: number }>
  /** The toolpath as files of points. */
  genGcodeToPoints(program: string): { pointPathPre: string; fileCount: number }
  calcuProcTime_file(program: string): KitAnswer
  genGcodeToImage(program: string, b?: unknown, c?: unknown): KitAnswer
  cancelGcodeToImage(): KitAnswer
  /** "NO": the tabs can't hold the pieces. */
  checkBreakPointCreate(inputDir: string, jsonName: string): KitAnswer<{ Result: 'OK' | 'NO' }>
  CheckUnbreakSync(request: { inputDir: string; JsonName: string }): KitAnswer<{ Result: 'OK' | 'NO' }>
  inkJetMdb(inputDir: string, outputDir: string, manifestName: string): KitAnswer
  sliceImage(count: number, picture: string, folder: string, id?: string | number): KitAnswer

  // Pictures

  imageCv(request: PictureCall): KitAnswer
  ditherCv(request: PictureCall & { mode: string }): KitAnswer
  bitmap_dataToGray(pixels: string, alphaFile: string): string
  bitmap_resize(path: string, width: number, height: number, toWidth: number, toHeight: number): string
  bitmap_calDataWithMode(mode: string, path: string, width: number, height: number, threshold?: number): string
  bitmap_grayDataToImg(path: string, width: number, height: number, alphaFile: string): string
  bitmap_BytesArrayToImg(output: string, pixels: string, width: number, height: number): string
  svgToPngSync(svg: string, width: number, height: number, png: string): KitAnswer
  RotateImageSync(picture: string, target: string, angle: number): KitAnswer

  // Paths

  /** Closes nearly closed lines; answers the new file. */
  process_path(path: string, tolerance: number): string
  DilatePathSync(source: string, distance: number, target: string): KitAnswer
  smartFill(call: SmartFillCall): KitAnswer

  // Surfaces

  GenSurfaceSync(request: {
    measureJson: string
    divX: number
    divY: number
    tension: number
  }): KitAnswer<{ ResultJson: string }>
  GenCylSurfaceSync(request: Record<'measureJson' | 'surfJson' | 'cylJson', string>): KitAnswer
  GenerateUnfoldedViewSync(
    request: Record<'dst_cyl_file' | 'top_view_file' | 'unfolded_view_file' | 'border_box_file', string>,
  ): KitAnswer

  // Cameras: a picture's answer is its path

  FullImageSync(request: {
    /** Rows parted by ";", pictures by ",". */
    string_image_path: string
    string_save_path: string
    /** The camera's steps, "x,y". */
    step_arr: string
    ratio: number
  }): KitAnswer
  correct_NL1(photo: string, grid: string, height: number): string
  correct_hw1(photo: string, grid: string, height: number, column: number, row: number): string
  correct_HW2(photo: string, gridFile: string, height: number, column: number, row: number, isLocal: boolean): string
  correct_qx402(photo: string, target: string, gridFile: string, quality?: number): string
  QX404CorrectImageSync(photo: string, target: string, gridFile: string, quality: number): KitAnswer
  /** The photo and the grid as if the camera had not moved; `points` is the grid's text. */
  apply_second_calib(photo: string, grid: string): { newFilePath: string; points: string }
  /** Looks for the marks around a print: JSON text {angle, cx, cy}, in pixels. The host has no such command yet. */
  printCutJson(picture: string, outputFile: string): KitAnswer<{ outputJson: string }>
  /** JSON text {z, y}. */
  measurement(photo: string, gridFile: string, spotFile: string, isLocal: boolean): string
  /** JSON text {measure_z}, or "NON". */
  measurement_qx402(photo: string, spotFile: string, x: number, y: number): string
  QX404MeasureLOCALSync(photo: string, spotFile: string): KitAnswer
  /** Moves the head until the infrared spot is seen. Without an address all such searches end. */
  qx402CoincideMeasure(address?: string, action?: 'destroyWorker'): void
}

/** `code` 0 is success. A job at fault is an answer, too; a broken request fails. */
export type KitAnswer<Fields = object> = { code: number; msg?: string } & Partial<Fields>

interface PictureCall {
  src: string
  dst: string
  width: number
  height: number
  channels?: number
  threshold?: number
}

/** Files that a command works with. */
export interface NamedPaths {
  paths: { attributeName: string; value: string; isAbsolutePath?: boolean }[]
}

export interface SmartFillCall {
  uniqueId: string
  funcName: 'InitFullInterFuncModelsSync' | 'FullInterFuncSync' | 'Destroy'
  shouldDestroy?: boolean
  payload?: NamedPaths
}

/** Methods that the host has to offer for them. */
export type KitMethods = {
  [Name in keyof KitCalls]: (
    ...params: Parameters<KitCalls[Name]>
  ) => ReturnType<KitCalls[Name]> | Promise<ReturnType<KitCalls[Name]>>
}
