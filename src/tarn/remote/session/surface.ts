// One of the two things that a remote screen can show and operate, as the session knows it.
import type { RemoteControlLease } from '../control/controlLease'
import type { RemoteInputEvent } from '../control/inputEvents'
import type { RemoteFacts } from './remoteView'

export interface Surface {
  /** What waits for something to be done, gives a promise. `isWanted` is as in `RemoteInputQueue`. */
  dispatch(event: RemoteInputEvent, isWanted: () => boolean): unknown
  /** Whoever finds the computer well acknowledges the lease's heartbeat. */
  heartbeat(at: number): void
  takeControl(): void
  /** The agent may go on. */
  releaseControl(): void
  /** Whether there is a link to the computer, and somebody in front of the phone. */
  setReach(reach: Reach): void
  close(): void
}

export interface Reach {
  connected: boolean
  inFront: boolean
}

/** What the session lends it. */
export interface Stage {
  readonly lease: RemoteControlLease
  readonly facts: RemoteFacts
  update(change: Partial<RemoteFacts>): void
  /** Null when there is nothing to be seen any more. */
  showFrame(uri: string | null): void
  showToast(text: string): void
}
