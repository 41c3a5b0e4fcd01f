// Checks the animated styles in the app's code. On phones, a style is updated when a shared value changes that its own
// function mentions, but not for values that are read in a function that it calls. Browsers update it in both cases, so
// nobody would notice the mistake there.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { type NodePath, parseSync, traverse } from '@babel/core'
import { expect, test } from 'vitest'

const src = path.resolve(import.meta.dirname, '..')

/** These hooks track the shared values that their first argument mentions. */
const TRACKING_HOOKS = /\b(useAnimated(Style|Props|Reaction)|useDerivedValue)\b/

/**
 * Counts the calls of these hooks in a file. `hidden` lists functions of the component that they call, because these
 * may read other shared values.
 */
function findTrackingCalls(file: string) {
  const result = { calls: 0, hidden: [] as string[] }
  const code = readFileSync(path.join(src, file), 'utf8')
  if (!TRACKING_HOOKS.test(code)) return result
  const plugins: ['typescript', 'jsx'] = ['typescript', 'jsx']
  traverse(parseSync(code, { babelrc: false, configFile: false, parserOpts: { plugins } })!, {
    CallExpression(call) {
      if (!TRACKING_HOOKS.test(call.get('callee').toString())) return
      result.calls++
      const follower = call.get('arguments')[0]!
      const checkFunction = (called: NodePath) => {
        const home = called.isIdentifier() && called.scope.getBinding(called.node.name)?.scope.path
        // Functions outside of components only read their arguments.
        if (!home || home.isProgram() || home === follower || home.isDescendant(follower)) return
        result.hidden.push(`${file}:${called.node.loc?.start.line} ${called}`)
      }
      checkFunction(follower)
      follower.traverse({ CallExpression: inner => checkFunction(inner.get('callee')) })
    },
  })
  return result
}

test('animated styles mention every shared value that they depend on', () => {
  const files = readdirSync(src, { recursive: true, encoding: 'utf8' })
  const all = files.filter(file => /(?<!\.test|\.web)\.tsx?$/.test(file)).map(findTrackingCalls)
  expect(all.flatMap(({ hidden }) => hidden)).toEqual([])
  // Make sure that the search finds the calls at all.
  expect(all.reduce((sum, { calls }) => sum + calls, 0)).toBeGreaterThan(40)
})
