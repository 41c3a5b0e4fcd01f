// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import * as onPhones from './motion.ts'
import * as inBrowsers from './motion.web.ts'

// Compares only names that exist at run time, so a missing type export goes unnoticed.
test('the browser version has the same exports as the one for phones', () => {
  expect(Object.keys(inBrowsers).sort()).toEqual(Object.keys(onPhones).sort())
})
