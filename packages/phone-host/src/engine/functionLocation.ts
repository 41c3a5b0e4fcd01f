// Where a function was written, which no language feature tells but the debugger's own door does.
import { Session } from 'node:inspector'

interface InternalProperty {
  name: string
  value?: { value?: { lineNumber: number; columnNumber: number } }
}

/** Counted from 0; null when the engine doesn't know. */
export function findFunctionLocation(fun: unknown): { line: number; column: number } | null {
  const session = new Session()
  session.connect()
  let location: { line: number; column: number } | null = null
  // In a session with its own thread, answers come before `post` returns.
  Object.assign(globalThis, { lookedAt: fun })
  session.post('Runtime.evaluate', { expression: 'lookedAt' }, (_, { result }) => {
    session.post('Runtime.getProperties', { objectId: result.objectId! }, (_, found) => {
      const inner = (found.internalProperties ?? []) as InternalProperty[]
      const at = inner.find(({ name }) => name === '[[FunctionLocation]]')?.value?.value
      if (at) location = { line: at.lineNumber, column: at.columnNumber }
    })
  })
  Object.assign(globalThis, { lookedAt: undefined })
  session.disconnect()
  return location
}
