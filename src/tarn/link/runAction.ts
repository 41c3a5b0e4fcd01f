// Runs long actions that report their progress, such as a commit with its checks. If the connection is lost, the caller
// gets an error. The action isn't sent again, because the work would be done twice.
import type { Stop } from '../clock'
import type { LongRunningActionCallbacks } from './desktopRpcLink'
import type { PendingRequests, SerializedRequest } from './pendingRequests'
import { type TarnRpcError, unreachableError } from './requestErrors'
import { failureError } from './rpcFrames'

export function runAction(
  pendingRequests: PendingRequests,
  ready: Promise<void>,
  request: SerializedRequest,
  onProgress: (values: readonly unknown[]) => void,
  { onEnd }: LongRunningActionCallbacks,
): Stop {
  let requestId: string | null = null
  let isOver = false

  function end(failure: TarnRpcError | null): void {
    if (isOver) return
    isOver = true
    onEnd(failure)
  }

  ready.then(() => {
    if (isOver) return
    requestId = pendingRequests.sendAndGetRequestId(request, {
      onValues: onProgress,
      onExit: exit => end(exit.ok ? null : failureError(exit.cause)),
      onFailure: end,
    })
    if (requestId === null) end(unreachableError())
  }, end)

  return () => {
    if (isOver) return
    isOver = true
    if (requestId !== null) pendingRequests.cancelRequest(requestId)
  }
}
