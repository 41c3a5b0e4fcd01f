// Finds the source position of a function. JavaScript has no API for this, but the inspector of Node.js does.
import { Session } from 'node:inspector'

interface InternalProperty {
  name: string
  value?: { value?: { lineNumber: number; columnNumber: number } }
}

/** Line and column start at 0. Returns null if the engine doesn't know the position. */
export function findFunctionLocation(fun: unknown): { line: number; column: number } | null {
  const session = new Session()
  session.connect()
  let location: { line: number; column: number } | null = null
  // `post` calls its callback immediately, because the session inspects its own thread. `location` is therefore set
  // before this function returns.
  Object.assign(globalThis, { lookedAt: fun })
  session.post('Runtime.evaluate', { expression: 'lookedAt' }, (_, { result }) => {
    session.post('Runtime.getProperties', { objectId: result.objectId! }, (_, response) => {
      const internalProperties = (response.internalProperties ?? []) as InternalProperty[]
      const position = internalProperties.find(({ name }) => name === '[[FunctionLocation]]')?.value?.value
      if (position) location = { line: position.lineNumber, column: position.columnNumber }
    })
  })
  Object.assign(globalThis, { lookedAt: undefined })
  session.disconnect()
  return location
}
