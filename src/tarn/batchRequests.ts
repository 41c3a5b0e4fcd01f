// Questions for single things that travel together.

interface PendingItem<Answer> {
  item: string
  resolve: (answer: Answer | undefined) => void
  reject: (failure: unknown) => void
}

/** The computer answers no more of one request. */
const MAX_BATCH_SIZE = 50

/**
 * Things that are asked for together go in one request, and one request at a time: on a slow link, many would keep
 * whatever the user opens waiting. What he has just opened goes first.
 */
export function batchRequests<Answer>(
  send: (items: readonly string[]) => Promise<readonly Answer[]>,
): (item: string) => Promise<Answer | undefined> {
  const waiting: PendingItem<Answer>[] = []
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
