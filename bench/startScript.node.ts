// Measures how much JavaScript a browser has to load before the first frame. This may grow with what the first frame
// shows, but not with the number of features or diagram types.
import { readFileSync, statSync } from 'node:fs'
import path from 'node:path'
import { buildEmptyApp, buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'

const MAX_RATIO = 2.4

function startScriptBytes(folder: string): number {
  const page = readFileSync(path.join(folder, 'index.html'), 'utf8')
  const scripts = [...page.matchAll(/<script src="([^"]+)"/g)]
  if (scripts.length === 0) throw new Error(`The page in ${folder} names no script`)
  return scripts.reduce((sum, [, name = '']) => sum + statSync(path.join(folder, name)).size, 0)
}

export default async function measureStartScript(): Promise<boolean> {
  const [app, empty] = [startScriptBytes(await buildWeb()), startScriptBytes(await buildEmptyApp())]
  return reportMedian('script before the first frame, against an empty app', [app / empty], MAX_RATIO)
}
