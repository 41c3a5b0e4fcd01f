// Reads a document in a thread of its own: whatever a file does there, the desktop goes on serving.
import { Worker } from 'node:worker_threads'
import { Refusal, type RefusalDetails } from '../service/refusal.ts'

const LONGEST_MS = 10_000
/**
 * A thread that outgrows this heap limit ends with an error event, not with a crash of the whole
 * process.
 */
const MOST_MEMORY_MB = 512

type Said = { document: object } | { refused: string; details: RefusalDetails }

export async function readApart(name: string, bytes: Buffer, longest = LONGEST_MS): Promise<object> {
  const thread = new Worker(new URL('./documentThread.ts', import.meta.url), {
    workerData: { name, bytes },
    execArgv: [],
    resourceLimits: { maxOldGenerationSizeMb: MOST_MEMORY_MB },
  })
  // Terminating causes the exit event, which settles the promise below with null. Without it, a
  // reader that hangs would keep the caller waiting forever.
  const timer = setTimeout(() => void thread.terminate(), longest)
  try {
    // The first event decides, since a promise settles only once: the exit after a message changes
    // nothing.
    const said = await new Promise<Said | null>(resolve => {
      thread.once('message', resolve)
      thread.once('error', () => resolve(null))
      thread.once('exit', () => resolve(null))
    })
    if (said && 'document' in said) return said.document
    if (said) throw new Refusal(said.refused, said.details)
    throw new Refusal(`${name} is too large to show.`, { status: 422 })
  } finally {
    clearTimeout(timer)
    void thread.terminate()
  }
}
