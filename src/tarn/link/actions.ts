// Long actions that report as they go, like a commit with its checks. One is sent once: when the link is lost on
// the way, its caller is told, for a second request would do the work twice.
import type { Stop } from '../clock'
import type { ActionEnd } from './desktopLink'
import type { Exchanges, Question } from './exchanges'
import { type TarnRpcError, unreachable } from './failures'
import { failureError } from './frames'

export function runAction(
  exchanges: Exchanges,
  ready: Promise<void>,
  question: Question,
  onValues: (values: readonly unknown[]) => void,
  { onEnd }: ActionEnd,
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
    requestId = exchanges.begin(question, {
      values: onValues,
      exit: exit => end(exit.ok ? null : failureError(exit.cause)),
      fail: end,
    })
    if (requestId === null) end(unreachable())
  }, end)

  return () => {
    if (isOver) return
    isOver = true
    if (requestId !== null) exchanges.interrupt(requestId)
  }
}
