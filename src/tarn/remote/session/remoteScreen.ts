// What a remote session can show and control: the computer's desktop, or an agent's browser.
import type { TextKey } from '@/i18n'
import type { RemoteInputEvent } from '../control/inputEvents'
import type { RemoteControlLease } from '../control/remoteControlLease'
import type { ComputerResponseMonitor } from './computerResponseMonitor'
import type { RemoteSessionState } from './remoteScreenViewModel'

export interface RemoteScreen {
  /**
   * Sends an event. Returns a promise if the next event has to wait for this one. `isWanted` returns false once the
   * rest of the event should no longer be sent.
   */
  dispatch(event: RemoteInputEvent, isWanted: () => boolean): unknown
  /** Sends a request that the computer always responds to. Used to check whether it still responds. */
  requestComputerStatus(): Promise<unknown>
  /** Resolves with true if the computer allows control and responds in time. */
  takeControl(): Promise<boolean>
  /**
   * Called when the computer has stopped responding. Cancels input that was already sent, if that is possible, so that
   * it isn't carried out later.
   */
  discardUndeliveredInput(): void
  /** Lets the agent continue. */
  releaseControl(): void
  /** Called at the start, and whenever the status has changed. */
  pauseOrResumeStreaming(phoneStatus: ConnectionAndAppVisibility): void
  /**
   * Called when the phone has a new connection to the computer. The screen's own connections may have died silently.
   */
  handleNewConnection(): void
  disconnectFromScreen(): void
}

export interface ConnectionAndAppVisibility {
  /** Whether the phone is connected to the computer. */
  connected: boolean
  /** False while the app is in the background. */
  isAppVisible: boolean
}

/** What the session provides to its screen. */
export interface RemoteScreenDependencies {
  readonly lease: RemoteControlLease
  readonly responseMonitor: ComputerResponseMonitor
  readonly state: RemoteSessionState
  update(change: Partial<RemoteSessionState>): void
  /**
   * Null removes the picture. `isTooSlow` means that the picture took so long to arrive that the screen has probably
   * changed. The user can then see it, but not click on it.
   */
  showFrame(uri: string | null, isTooSlow?: boolean): void
  /** The old picture stays visible, but the user can't click on it until a new one arrives. */
  markFrameOutdated(): void
  showToast(text: string): void
  /**
   * Called if the computer didn't carry out an event. Shows the reason, and discards the input that the user has made
   * without having noticed.
   */
  discardInputAfterFailure(reason: TextKey): void
}
