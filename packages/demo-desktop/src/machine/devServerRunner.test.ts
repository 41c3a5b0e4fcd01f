/*
 * Starts real servers over temporary home folders and requests their pages over HTTP. A helper
 * gives each test its own disk and runner and registers their cleanup. The tests cover how
 * addresses map to files, and which port a folder gets when it is served again.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { DemoDisk } from './demoDisk.ts'
import { DevServerRunner } from './devServerRunner.ts'

function createRunner() {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-dev-server-'))
  const disk = new DemoDisk(folder)
  const servers = new DevServerRunner(disk)
  onTestFinished(() => {
    servers.close()
    rmSync(folder, { recursive: true })
  })
  return { disk, servers }
}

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
  const { disk, servers } = createRunner()
  // `../secret.txt` creates a real file beside `site`, so `..%2Fsecret.txt` gets 404 for leaving
  // the served folder, not because the file is missing.
  for (const name of ['index.html', '灯 1%.txt', '../secret.txt']) disk.write(`/home/demo/site/${name}`, name)
  const response = await fetch((await servers.startAndGetUrl('/home/demo/site')) + address)
  expect(response.ok ? await response.text() : response.status).toBe(expected)
})

test('if another program has taken the port of a stopped server, the server starts on a different port', async () => {
  const { disk, servers } = createRunner()
  disk.write('/home/demo/site/index.html', 'Our page')
  const { port } = new URL(await servers.startAndGetUrl('/home/demo/site'))
  servers.stop('/home/demo/site')
  const other = createServer((_, response) => response.end('Another program'))
  onTestFinished(() => void other.close())
  await new Promise<void>(resolve => other.listen(Number(port), '127.0.0.1', resolve))
  // Neither call finds a running server, so both start one. The call that finishes second closes
  // its own, and both return the URL of the first.
  const urls = [servers.startAndGetUrl('/home/demo/site'), servers.startAndGetUrl('/home/demo/site')]
  for (const url of await Promise.all(urls)) expect(await (await fetch(url)).text()).toBe('Our page')
})
