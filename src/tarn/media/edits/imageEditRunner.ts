// Runs picture edits in the background. Users who leave a picture while it is being edited find the result when they
// return.
import type { Stop } from '../../clock'
import { ListenerSet } from '../../listeners'
import { describeMediaError, isMediaRequestOutcomeUnknown, TarnMediaError } from '../mediaErrors'
import type { MediaJob } from '../mediaGenerationShapes'

/** An edit that the user requested, and the function that runs it. */
export interface ImageEditTask {
  /** ID of the version that is edited. */
  versionId: string
  /**
   * Identifies the edit: equal edits have equal texts. If the user repeats an edit whose outcome is unknown, the first
   * attempt is continued, so that it isn't paid for twice.
   */
  serializedEdit: string
  /**
   * Resolves with the result, or with null if a chat's agent has taken over the edit. After a failure, it can be called
   * again.
   */
  run: () => Promise<MediaJob | null>
  /**
   * True if the computer has already accepted the edit. Calling `run` again then only checks the outcome, and costs
   * nothing.
   */
  hasStarted: () => boolean
}

interface ImageEditState {
  readonly isRunning: boolean
  /** The text that users see about the last failure, and the version whose edit failed. */
  readonly problem: { readonly text: string; readonly versionId: string } | null
  /** Oldest first. */
  readonly results: readonly MediaJob[]
  /** ID of a result that the user hasn't seen yet. */
  readonly unseenResultId: string | null
}

const NO_EDITS: ImageEditState = { isRunning: false, problem: null, results: [], unseenResultId: null }

/** Thrown if an edit produces no picture. The message is shown to the user as it is. */
export class ImageEditFailedError extends Error {
  override name = 'EditFailed'
}

export class ImageEditRunner {
  private readonly states = new Map<string, ImageEditState>()
  private readonly lastEdits = new Map<string, ImageEditTask>()
  /** Pictures whose last edit may have succeeded although the phone received no response. */
  private readonly uncertainPictures = new Set<string>()
  private readonly listeners = new ListenerSet()
  private readonly resultListeners = new ListenerSet()

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /** Called for each new result, no matter which picture was edited. */
  readonly onResult = (listener: () => void): Stop => this.resultListeners.add(listener)

  /** Returns the same object until something in it changes. */
  editStateOf(pictureKey: string): ImageEditState {
    return this.states.get(pictureKey) ?? NO_EDITS
  }

  startEdit(pictureKey: string, requested: ImageEditTask): void {
    if (this.editStateOf(pictureKey).isRunning) return
    const last = this.uncertainPictures.has(pictureKey) ? this.lastEdits.get(pictureKey) : undefined
    const edit = last?.serializedEdit === requested.serializedEdit ? last : requested
    this.lastEdits.set(pictureKey, edit)
    void this.runEdit(pictureKey, edit)
  }

  retryEdit(pictureKey: string): void {
    const edit = this.lastEdits.get(pictureKey)
    if (edit) this.startEdit(pictureKey, edit)
  }

  /**
   * Checks an edit with an unknown outcome when the computer is available again. Skips edits that the computer hadn't
   * accepted, because they would start now, long after the user was told that they failed.
   */
  resumeEditWithUnknownOutcome(pictureKey: string): void {
    if (this.uncertainPictures.has(pictureKey) && this.lastEdits.get(pictureKey)?.hasStarted())
      this.retryEdit(pictureKey)
  }

  markEditResultSeen(pictureKey: string): void {
    if (this.editStateOf(pictureKey).unseenResultId)
      this.updateEditState(pictureKey, { unseenResultId: null })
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
      const otherResults = this.editStateOf(pictureKey).results.filter(({ jobId }) => jobId !== job?.jobId)
      this.updateEditState(pictureKey, {
        isRunning: false,
        ...(job && { results: [...otherResults, job], unseenResultId: job.jobId }),
      })
      if (job) this.resultListeners.notify()
    } catch (failure) {
      if (isMediaRequestOutcomeUnknown(failure)) this.uncertainPictures.add(pictureKey)
      const problem = { text: errorTextFor(failure), versionId: edit.versionId }
      this.updateEditState(pictureKey, { isRunning: false, problem })
    }
  }

  private updateEditState(pictureKey: string, change: Partial<ImageEditState>): void {
    this.states.set(pictureKey, { ...this.editStateOf(pictureKey), ...change })
    this.listeners.notify()
  }
}

function errorTextFor(failure: unknown): string {
  const hasOwnText = failure instanceof TarnMediaError && failure.code === 'transport_error'
  return hasOwnText || failure instanceof ImageEditFailedError ? failure.message : describeMediaError(failure)
}
