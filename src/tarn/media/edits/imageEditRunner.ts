// The edits under way, by the picture that each of them changes. They belong to no screen: whoever leaves a picture
// while it is being changed finds the result when he comes back to it.
import type { Stop } from '../../clock'
import { Listeners } from '../../listeners'
import type { MediaJob } from '../jobs'
import { describeMediaError, isMediaRequestOutcomeUnknown, TarnMediaError } from '../mediaErrors'

/** What the user asked for, and how that is done. */
export interface ImageEditTask {
  /** The same for the same wish: made again after an unknown outcome, it must not be paid for twice. */
  description: string
  /** Gives what came of it, or null for an edit that somebody else took over. After a failure it is asked again. */
  run: () => Promise<MediaJob | null>
  /** Whether the computer works on it already: to ask what became of it then costs nothing. */
  hasStarted: () => boolean
}

interface PictureEditState {
  readonly isRunning: boolean
  /** What people are told of the last failure. */
  readonly problem: string | null
  /** Oldest first. */
  readonly results: readonly MediaJob[]
  /** The id of a result that was not shown yet. */
  readonly news: string | null
}

const NO_EDITS: PictureEditState = { isRunning: false, problem: null, results: [], news: null }

/** The service's own words about a job that brought nothing. */
export class ImageEditFailedError extends Error {
  override name = 'EditFailed'
}

export class ImageEditRunner {
  private readonly states = new Map<string, PictureEditState>()
  private readonly lastEdits = new Map<string, ImageEditTask>()
  /** Those that may have been carried out without the phone's knowledge. */
  private readonly uncertainPictures = new Set<string>()
  private readonly listeners = new Listeners()
  private readonly resultListeners = new Listeners()

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /** Tells of each new picture, whichever it was made from. */
  readonly onResult = (listener: () => void): Stop => this.resultListeners.add(listener)

  /** The same object until something in it changes. */
  editStateOf(pictureKey: string): PictureEditState {
    return this.states.get(pictureKey) ?? NO_EDITS
  }

  startEdit(pictureKey: string, requested: ImageEditTask): void {
    if (this.editStateOf(pictureKey).isRunning) return
    const last = this.uncertainPictures.has(pictureKey) ? this.lastEdits.get(pictureKey) : undefined
    const edit = last?.description === requested.description ? last : requested
    this.lastEdits.set(pictureKey, edit)
    void this.runEdit(pictureKey, edit)
  }

  retryEdit(pictureKey: string): void {
    const edit = this.lastEdits.get(pictureKey)
    if (edit) this.startEdit(pictureKey, edit)
  }

  /**
   * Once the computer can be asked again: what became of an edit that it works on? One that it may never have heard of
   * would begin now, long after the user was told that it failed: only he begins that again.
   */
  resumeEditWithUnknownOutcome(pictureKey: string): void {
    if (this.uncertainPictures.has(pictureKey) && this.lastEdits.get(pictureKey)?.hasStarted())
      this.retryEdit(pictureKey)
  }

  markEditResultSeen(pictureKey: string): void {
    if (this.editStateOf(pictureKey).news) this.updateEditState(pictureKey, { news: null })
  }

  clearEditError(pictureKey: string): void {
    if (this.editStateOf(pictureKey).problem) this.updateEditState(pictureKey, { problem: null })
  }

  private async runEdit(pictureKey: string, edit: ImageEditTask): Promise<void> {
    this.uncertainPictures.delete(pictureKey)
    this.updateEditState(pictureKey, { isRunning: true, problem: null })
    try {
      const job = await edit.run()
      this.lastEdits.delete(pictureKey)
      const others = this.editStateOf(pictureKey).results.filter(({ jobId }) => jobId !== job?.jobId)
      this.updateEditState(pictureKey, {
        isRunning: false,
        ...(job && { results: [...others, job], news: job.jobId }),
      })
      if (job) this.resultListeners.notify()
    } catch (failure) {
      if (isMediaRequestOutcomeUnknown(failure)) this.uncertainPictures.add(pictureKey)
      this.updateEditState(pictureKey, { isRunning: false, problem: errorTextFor(failure) })
    }
  }

  private updateEditState(pictureKey: string, change: Partial<PictureEditState>): void {
    this.states.set(pictureKey, { ...this.editStateOf(pictureKey), ...change })
    this.listeners.notify()
  }
}

function errorTextFor(failure: unknown): string {
  const hasOwnText = failure instanceof TarnMediaError && failure.code === 'transport_error'
  return hasOwnText || failure instanceof ImageEditFailedError ? failure.message : describeMediaError(failure)
}
