// Measures how much processor time is available for the journeys. CPU limits, slow processors and other work on the
// machine all reduce it.
import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'

const MEASURING_MS = 600
/** How often an ordinary processor runs `WORKER_SCRIPT` per millisecond while all the others are busy, too. */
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

/** `relativeSpeed` compares the speed of each processor with that of an ordinary, idle one. It is at most 1. */
export async function measureProcessors(): Promise<{ processors: number; relativeSpeed: number }> {
  const processors = availableParallelism()
  const rounds = await Promise.all(Array.from({ length: processors }, countRounds))
  const totalRounds = rounds.reduce((sum, each) => sum + each, 0)
  return {
    processors,
    relativeSpeed: Math.min(1, totalRounds / (processors * MEASURING_MS * ORDINARY_ROUNDS_PER_MS)),
  }
}
