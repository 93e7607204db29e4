/*
 * Runs the toolpath preview by events and shows its condition as state. The first start event
 * makes a surface and builds a scene in it; later ones only move that surface into the container
 * they bring, until a dispose lets the next start build anew. The scene reports progress and zoom
 * through callbacks that write the state, while play, seek and speed events go to its player.
 * Speed and the display of travel are kept in the state even without a scene, and are handed over
 * once one is open.
 */
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { BaseViewModel } from '@/app/view-model'
import * as events from './preview-events'
import type { PreviewScene } from './scene'

const initialState = () => ({
  /** The first preview is still being built. */
  renderLoading: true,
  /** Whether there is a surface; it keeps its drawing when it is shown elsewhere. */
  hasSurface: false,
  isBuilding: false,
  hasFailed: false,
  isPlaying: false,
  /** The progress in units of travelled distance, like the total. */
  progress: 0,
  totalProgress: 0,
  zoomRatio: 1,
  speed: 1,
  movePathShow: true,
})
type PreviewState = ReturnType<typeof initialState>

/** Shorter texts are no path. */
const SHORTEST_PATH = 5

/** The toolpath preview of a page. Its surface moves with the screens that show it. */
export class PreviewViewModel extends BaseViewModel<PreviewState, { renderComplete: object }> {
  /**
   * Set before its scene exists, so a second start during a build moves the surface and does not
   * build twice.
   */
  private surface: HTMLElement | undefined
  private scene: PreviewScene | undefined
  private building: AbortController | undefined

  protected createState(): PreviewState {
    return initialState()
  }

  protected setEventHandler(): void {
    this.registerEventHandler(events.StartRenderEvent, this.startRender)
    this.registerEventHandler(events.TogglePlayEvent, this.togglePlay)
    this.registerEventHandler(events.UpdateProgressEvent, this.updateProgress)
    this.registerEventHandler(events.UpdateSpeedEvent, this.updateSpeed)
    this.registerEventHandler(events.ToggleShowRedLineEvent, this.toggleShowRedLine)
    this.registerEventHandler(events.UpdateZoomEvent, ({ isZoomOut }) => this.scene?.motion.zoom(isZoomOut ? 0.9 : 1.1))
    this.registerEventHandler(events.FitToCenterEvent, () => this.scene?.motion.fit())
    this.registerEventHandler(events.PrepareReRenderEvent, this.dispose)
    this.registerEventHandler(events.HideCrossMarkerEvent, () => this.scene?.hideCross())
  }

  private async startRender({ gCodeUrl, preViewPath, container }: events.StartRenderEvent): Promise<void> {
    if (this.surface) {
      container.append(this.surface)
      this.scene?.motion.renewControls()
      this.scene?.restore()
      return
    }
    const surface = document.createElement('div')
    Object.assign(surface.style, { position: 'absolute', inset: '0', overflow: 'hidden' })
    container.append(surface)
    this.surface = surface
    // Kept in a local as well: after a dispose and a new start the field belongs to the newer
    // build, while the older one must still see its own signal aborted.
    const building = new AbortController()
    this.building = building
    this.updateState({ hasSurface: true, isBuilding: true, hasFailed: false })
    // A picture stands in for a single path only; with a list of programs it is ignored. A picture
    // path of four characters counts as none.
    const hasPicture = typeof gCodeUrl === 'string' && preViewPath?.length >= SHORTEST_PATH
    try {
      // The library for the drawing is large, and only this page needs it.
      const { PreviewScene } = await import('./scene')
      const sources = [hasPicture ? preViewPath : gCodeUrl].flat()
      const scene = await PreviewScene.open(surface, sources, this.sceneEvents, building.signal)
      this.scene = scene
      // Changes made while the scene was opening reached only the state, so they are brought in
      // here.
      scene.isTravelShown = this.uiState.movePathShow
      scene.player.speed = this.uiState.speed
      this.updateState({ totalProgress: scene.player.total, progress: 0 })
    } catch (error) {
      // A build ended by dispose is no failure, and the state may already belong to the next one.
      if (building.signal.aborted) return
      this.updateState({ hasFailed: true })
      throw error
    } finally {
      // This runs after the return and the throw above too: a failed build also ends the loading
      // and sends its completion, an aborted one does neither.
      if (!building.signal.aborted) {
        this.updateState({ renderLoading: false, isBuilding: false })
        this.sendEffect({ renderComplete: {} })
      }
    }
  }

  private readonly sceneEvents = {
    onProgress: (progress: number) => {
      this.updateState({ progress })
      // The player pauses before it moves to its end, so at the last position it no longer counts
      // as playing. While the scene is still opening there is none to ask.
      if (this.scene && !this.scene.player.isPlaying) this.updateState({ isPlaying: false })
    },
    onZoom: (zoomRatio: number) => this.updateState({ zoomRatio }),
  }

  private togglePlay({ isForcePause }: events.TogglePlayEvent): void {
    // A forced pause never starts playing, even when the preview already stands still.
    const plays = !isForcePause && !this.uiState.isPlaying
    sensorsTrack('buttonClick', { buttonName: 'processPreviewPlayButton', type: plays ? 'play' : 'pause' })
    const player = this.scene?.player
    if (plays) player?.play()
    else player?.pause()
    // Asked of the player, because without a scene a wish to play changes nothing.
    this.updateState({ isPlaying: !!player?.isPlaying })
  }

  private updateProgress({ progress }: events.UpdateProgressEvent): void {
    this.updateState({ isPlaying: false })
    // The upper end is cut here; the player itself pauses and lifts values below 0.
    this.scene?.player.goTo(Math.min(progress, this.uiState.totalProgress))
  }

  private updateSpeed({ speed }: events.UpdateSpeedEvent): void {
    sensorsTrack('buttonClick', { buttonName: 'gear', pageName: 'preview', x: speed })
    if (this.scene) this.scene.player.speed = speed
    this.updateState({ speed })
  }

  private toggleShowRedLine({ movePathShow }: events.ToggleShowRedLineEvent): void {
    if (this.scene) this.scene.isTravelShown = movePathShow
    this.updateState({ movePathShow })
  }

  private dispose(): void {
    this.building?.abort()
    this.scene?.dispose()
    this.surface?.remove()
    this.scene = undefined
    this.surface = undefined
    // Speed and the display of travel stay, so the next scene takes them over. The loading flag
    // stays too, and thus tells of the first build only.
    this.updateState({ hasSurface: false, isBuilding: false, isPlaying: false })
  }

  override onDestroy(): void {
    super.onDestroy()
    this.dispose()
  }
}
