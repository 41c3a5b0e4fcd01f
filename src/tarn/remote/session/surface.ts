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
  /** Told at the beginning, and whenever it changed. */
  setReach(reach: Reach): void
  /** The phone reaches its computer another way. Connections of its own may be dead without knowing it. */
  newWay(): void
  close(): void
}

export interface Reach {
  /** There is a link to the computer. */
  connected: boolean
  /** There is somebody in front of the phone. */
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
