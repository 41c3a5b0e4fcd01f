// Questions for single things that travel together.

interface Waiting<Answer> {
  item: string
  done: (answer: Answer | undefined) => void
  failed: (failure: unknown) => void
}

/** The computer answers no more of one request. */
const MOST = 50

/**
 * Things that are asked for together go in one request, and one request at a time: on a slow link, many would keep
 * whatever the user opens waiting. What he has just opened goes first.
 */
export function inBatches<Answer>(
  ask: (items: readonly string[]) => Promise<readonly Answer[]>,
): (item: string) => Promise<Answer | undefined> {
  const waiting: Waiting<Answer>[] = []
  let isAsking = false
  const askAll = async () => {
    while (waiting.length > 0) {
      const asked = waiting.splice(-MOST)
      try {
        const answers = await ask(asked.map(({ item }) => item))
        for (const [i, { done }] of asked.entries()) done(answers[i])
      } catch (failure) {
        for (const { failed } of asked) failed(failure)
      }
    }
    isAsking = false
  }
  return item => {
    if (!isAsking) queueMicrotask(askAll)
    isAsking = true
    return new Promise((done, failed) => waiting.push({ item, done, failed }))
  }
}
