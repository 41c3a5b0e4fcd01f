// Creates a unified diff of two texts. It has a single hunk, from the first to the last difference.
const CONTEXT_LINES = 3

/** An empty text means that the file doesn't exist, as before it is created or after it is deleted. */
export function unifiedDiff(path: string, before: string, after: string): string {
  const old = before ? before.replace(/\n$/, '').split('\n') : []
  const now = after ? after.replace(/\n$/, '').split('\n') : []
  let start = 0
  while (start < old.length && start < now.length && old[start] === now[start]) start++
  let end = 0
  while (
    end < old.length - start &&
    end < now.length - start &&
    old[old.length - 1 - end] === now[now.length - 1 - end]
  ) {
    end++
  }
  const from = Math.max(0, start - CONTEXT_LINES)
  const contextAfter = Math.min(end, CONTEXT_LINES)
  const oldEnd = old.length - end
  const nowEnd = now.length - end
  const lines = [
    ...old.slice(from, start).map(line => ` ${line}`),
    ...old.slice(start, oldEnd).map(line => `-${line}`),
    ...now.slice(start, nowEnd).map(line => `+${line}`),
    ...old.slice(oldEnd, oldEnd + contextAfter).map(line => ` ${line}`),
  ]
  const span = (length: number) => `${length ? from + 1 : 0},${length}`
  const oldLength = oldEnd - from + contextAfter
  const nowLength = nowEnd - from + contextAfter
  return [
    `--- ${before ? `a/${path}` : '/dev/null'}`,
    `+++ ${after ? `b/${path}` : '/dev/null'}`,
    `@@ -${span(oldLength)} +${span(nowLength)} @@`,
    ...lines,
  ].join('\n')
}
