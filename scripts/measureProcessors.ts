// How much of this machine there is for the journeys: a limit on its processors, slow ones and other work on it all
// leave less.
import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'

const MEASURING_MS = 600
/** Rounds of `WORKER_SCRIPT` that an ordinary processor does in a millisecond while all others work, too. */
const ORDINARY_ROUNDS_PER_MS = 45

/** Reads and writes text in memory, as loading a page does. */
const WORKER_SCRIPT = `
const { parentPort } = require('node:worker_threads')
const page = Array.from({ length: 40 }, (_, i) => ({ id: i, title: 'Row ' + i, parts: [i, String(i)] }))
let rounds = 0
const until = performance.now() + ${MEASURING_MS}
while (performance.now() < until) rounds += JSON.parse(JSON.stringify(page)).length / 40
parentPort.postMessage(rounds)
`

const countRounds = () =>
  new Promise<number>((resolve, reject) => {
    const worker = new Worker(WORKER_SCRIPT, { eval: true })
    worker.once('message', resolve)
    worker.once('error', reject)
  })

/** `relativeSpeed`: how much each of these processors does for us, of what an ordinary one does at rest; 1 at the most. */
export async function measureProcessors(): Promise<{ processors: number; relativeSpeed: number }> {
  const processors = availableParallelism()
  const rounds = await Promise.all(Array.from({ length: processors }, countRounds))
  const totalRounds = rounds.reduce((sum, each) => sum + each, 0)
  return {
    processors,
    relativeSpeed: Math.min(1, totalRounds / (processors * MEASURING_MS * ORDINARY_ROUNDS_PER_MS)),
  }
}
