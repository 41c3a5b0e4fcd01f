import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { DemoDisk } from './demoDisk.ts'
import { DevServerRunner } from './devServerRunner.ts'

test.each([
  ['', 'index.html'],
  ['?lamp=/', 'index.html'],
  ['/', 'index.html'],
  [encodeURIComponent('灯 1%.txt'), '灯 1%.txt'],
  ['none.txt', 404],
  ['%', 404],
  ['%00', 404],
  ['..%2Fsecret.txt', 404],
  ['x'.repeat(300), 404],
])('a development server responds to /%s with %s', async (address, expected) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-dev-server-'))
  const disk = new DemoDisk(folder)
  const servers = new DevServerRunner(disk)
  onTestFinished(() => {
    servers.close()
    rmSync(folder, { recursive: true })
  })
  for (const name of ['index.html', '灯 1%.txt', '../secret.txt']) disk.write(`/home/demo/site/${name}`, name)
  const response = await fetch((await servers.startAndGetUrl('/home/demo/site')) + address)
  expect(response.ok ? await response.text() : response.status).toBe(expected)
})
