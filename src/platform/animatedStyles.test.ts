// Looks through the code of the app for what moves. A phone computes a style anew when a value changes that the style's
// own function names, and not for one that a function called from there reads. A browser does, so nobody sees it there.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { type NodePath, parseSync, traverse } from '@babel/core'
import { expect, test } from 'vitest'

const src = path.resolve(import.meta.dirname, '..')

/** They follow the values that their first function names. */
const TRACKING_HOOKS = /\b(useAnimated(Style|Props|Reaction)|useDerivedValue)\b/

/** The calls that follow something there, and what they leave to a function of the component, which may read more. */
function findTrackingCalls(file: string) {
  const found = { calls: 0, hidden: [] as string[] }
  const code = readFileSync(path.join(src, file), 'utf8')
  if (!TRACKING_HOOKS.test(code)) return found
  const plugins: ['typescript', 'jsx'] = ['typescript', 'jsx']
  traverse(parseSync(code, { babelrc: false, configFile: false, parserOpts: { plugins } })!, {
    CallExpression(call) {
      if (!TRACKING_HOOKS.test(call.get('callee').toString())) return
      found.calls++
      const follower = call.get('arguments')[0]!
      const look = (called: NodePath) => {
        const home = called.isIdentifier() && called.scope.getBinding(called.node.name)?.scope.path
        // What stands in no component reads only what it is handed.
        if (!home || home.isProgram() || home === follower || home.isDescendant(follower)) return
        found.hidden.push(`${file}:${called.node.loc?.start.line} ${called}`)
      }
      look(follower)
      follower.traverse({ CallExpression: inner => look(inner.get('callee')) })
    },
  })
  return found
}

test('what moves names every value that it follows', () => {
  const files = readdirSync(src, { recursive: true, encoding: 'utf8' })
  const all = files.filter(file => /(?<!\.test|\.web)\.tsx?$/.test(file)).map(findTrackingCalls)
  expect(all.flatMap(({ hidden }) => hidden)).toEqual([])
  // It does find them.
  expect(all.reduce((sum, { calls }) => sum + calls, 0)).toBeGreaterThan(40)
})
