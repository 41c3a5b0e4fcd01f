// Whoever starts the app for the first time hears what is wrong with his network, not what that breaks later.
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { root } from './run.ts'

const lock = JSON.stringify({ packages: { 'node_modules/lamp': { version: '1.0.0' } } })

/** With an npm that does no more than this and ends as if all were well. */
function runInstall(npm: string) {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-install-'))
  mkdirSync(path.join(folder, 'node_modules'))
  writeFileSync(path.join(folder, 'package-lock.json'), lock)
  writeFileSync(path.join(folder, 'npm'), `#!/bin/sh\n${npm}\n`, { mode: 0o755 })
  const { status, stdout, stderr } = spawnSync(process.execPath, [path.join(root, 'scripts/install.mjs')], {
    cwd: folder,
    env: { ...process.env, PATH: `${folder}${path.delimiter}${process.env.PATH}` },
    encoding: 'utf8',
  })
  rmSync(folder, { recursive: true })
  return { status, output: stdout + stderr }
}

test('packages count as installed once they are there, whatever npm says', () => {
  expect(runInstall('cp package-lock.json node_modules/.package-lock.json')).toMatchObject({
    status: 0,
    output: expect.stringContaining('Installed in'),
  })
  const failed = runInstall(':')
  expect(failed.status).toBe(1)
  expect(failed.output).toContain('1 packages could not be installed')
  expect(failed.output).not.toContain('Installed in')
})
