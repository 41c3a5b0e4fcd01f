// Combines requests for single items into batches.

interface PendingItem<Result> {
  item: string
  resolve: (result: Result | undefined) => void
  reject: (failure: unknown) => void
}

/** The computer accepts at most this many items per request. */
const MAX_BATCH_SIZE = 50

/**
 * Returns a function that requests one item. Items are collected and sent in batches, newest first. Only one batch is
 * sent at a time, so that other requests aren't delayed on a slow link. The results of `send` must have the same order
 * as its items.
 */
export function batchRequests<Result>(
  send: (items: readonly string[]) => Promise<readonly Result[]>,
): (item: string) => Promise<Result | undefined> {
  const waiting: PendingItem<Result>[] = []
  let isSending = false
  const sendAll = async () => {
    while (waiting.length > 0) {
      const batch = waiting.splice(-MAX_BATCH_SIZE)
      try {
        const responses = await send(batch.map(({ item }) => item))
        for (const [i, { resolve }] of batch.entries()) resolve(responses[i])
      } catch (failure) {
        for (const { reject } of batch) reject(failure)
      }
    }
    isSending = false
  }
  return item => {
    if (!isSending) queueMicrotask(sendAll)
    isSending = true
    return new Promise((resolve, reject) => waiting.push({ item, resolve, reject }))
  }
}
