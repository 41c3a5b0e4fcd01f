// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import * as onPhones from './motion.ts'
import * as inBrowsers from './motion.web.ts'

test('a browser has every name that phones have', () => {
  expect(Object.keys(inBrowsers).sort()).toEqual(Object.keys(onPhones).sort())
})
