import { execFileSync } from 'node:child_process'
import path from 'node:path'
import { expect, it } from 'vitest'

/** In Cairo, one day a year has no midnight. */
it.each(['UTC', 'Europe/Berlin', 'Asia/Kolkata', 'Africa/Cairo', 'America/Los_Angeles'])(
  'charts have the same days in %s',
  zone => {
    const script = path.join(import.meta.dirname, 'zoneCases.ts')
    const env = { ...process.env, TZ: zone, NODE_OPTIONS: '' }
    const failures = execFileSync(process.execPath, ['--no-warnings', script], { env, encoding: 'utf8' })
    expect(JSON.parse(failures)).toEqual([])
  },
)
