// If the network fails during the first installation, the user must see that error, and not a later one that it causes.
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { root } from './run.ts'

const lock = JSON.stringify({ packages: { 'node_modules/lamp': { version: '1.0.0' } } })

/** Runs the installation with a fake npm, which runs the given shell command and reports success. */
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

test('packages only count as installed if they exist, whatever npm reports', () => {
  expect(runInstall('cp package-lock.json node_modules/.package-lock.json')).toMatchObject({
    status: 0,
    output: expect.stringContaining('Installed in'),
  })
  const failed = runInstall(':')
  expect(failed.status).toBe(1)
  expect(failed.output).toContain('1 packages could not be installed')
  expect(failed.output).not.toContain('Installed in')
})
