/*
 * Runs a script in a separate Node process for each time zone, and expects it to print an empty
 * JSON array of failures.
 */
import { execFileSync } from 'node:child_process'
import path from 'node:path'
import { expect, it } from 'vitest'

/** Cairo is included because clocks there skip midnight once a year. */
it.each(['UTC', 'Europe/Berlin', 'Asia/Kolkata', 'Africa/Cairo', 'America/Los_Angeles'])(
  'dates of gantt charts are correct in the time zone %s',
  zone => {
    const script = path.join(import.meta.dirname, 'zoneCases.ts')
    // `TZ` sets the child's local time zone without changing that of the test process.
    const env = { ...process.env, TZ: zone, NODE_OPTIONS: '' }
    const failures = execFileSync(process.execPath, ['--no-warnings', script], { env, encoding: 'utf8' })
    expect(JSON.parse(failures)).toEqual([])
  },
)
