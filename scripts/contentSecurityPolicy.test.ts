/*
 * Hashes the page's only inline script and expects that hash in the page itself; even a changed
 * space in the script therefore requires a new hash in the policy.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'

test('the Content Security Policy allows the inline script of the page', () => {
  const page = readFileSync(path.resolve(import.meta.dirname, '../public/index.html'), 'utf8')
  const scripts = [...page.matchAll(/<script>(.*?)<\/script>/gs)]
  expect(scripts).toHaveLength(1)
  for (const [, script = ''] of scripts) {
    expect(page).toContain(`'sha256-${createHash('sha256').update(script).digest('base64')}'`)
  }
})
