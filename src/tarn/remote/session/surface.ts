// One of the two things that a remote screen can show and operate, as the session knows it.
import type { RemoteControlLease } from '../control/controlLease'
import type { RemoteInputEvent } from '../control/inputEvents'
import type { RemoteSessionState } from './remoteView'
import type { ResponseMonitor } from './responseMonitor'

export interface RemoteScreen {
  /** What waits for something to be done, gives a promise. `isWanted` is as in `RemoteInputQueue`. */
  dispatch(event: RemoteInputEvent, isWanted: () => boolean): unknown
  /** Something that the computer answers in any state. */
  requestStatus(): Promise<unknown>
  /** Resolves to whether the computer lets this person operate it, and said so in time. */
  takeControl(): Promise<boolean>
  /** The computer fell silent. What was sent is not to be carried out later, if that can be helped. */
  cancelSentInput(): void
  /** The agent may go on. */
  releaseControl(): void
  /** Told at the beginning, and whenever it changed. */
  setViewerState(viewerState: ViewerState): void
  /** The phone reaches its computer another way. Connections of its own may be dead without knowing it. */
  handleNewConnection(): void
  disconnectFromScreen(): void
}

export interface ViewerState {
  /** There is a link to the computer. */
  connected: boolean
  /** There is somebody in front of the phone. */
  isAppVisible: boolean
}

/** What the session lends it. */
export interface RemoteScreenHost {
  readonly lease: RemoteControlLease
  readonly responseMonitor: ResponseMonitor
  readonly state: RemoteSessionState
  update(change: Partial<RemoteSessionState>): void
  /** Null when there is nothing to be seen any more. */
  showFrame(uri: string | null): void
  /** The picture is seen until there is a new one, and nothing can be done by it. */
  markFrameOutdated(): void
  showToast(text: string): void
}
