// Reads a document in a worker thread, so that a large or malicious file can't block or crash the desktop.
import { Worker } from 'node:worker_threads'
import { RequestError, type RequestErrorDetails } from '../service/requestError.ts'

const TIMEOUT_MS = 10_000
const MAX_MEMORY_MB = 512

type WorkerResponse = { document: object } | { refused: string; details: RequestErrorDetails }

export async function readDocumentInWorker(
  name: string,
  bytes: Buffer,
  timeoutMs = TIMEOUT_MS,
): Promise<object> {
  // The bytes are cloned for the thread and arrive as a plain `Uint8Array`, so the thread wraps
  // them in a `Buffer` again. The empty `execArgv` keeps it from inheriting the command line flags
  // of the desktop.
  const worker = new Worker(new URL('./documentThread.ts', import.meta.url), {
    workerData: { name, bytes },
    execArgv: [],
    resourceLimits: { maxOldGenerationSizeMb: MAX_MEMORY_MB },
  })
  const timer = setTimeout(() => void worker.terminate(), timeoutMs)
  try {
    // Never rejects: an error or an exit without a message gives null, which becomes the "too
    // large" refusal below.
    const response = await new Promise<WorkerResponse | null>(resolve => {
      worker.once('message', resolve)
      worker.once('error', () => resolve(null))
      worker.once('exit', () => resolve(null))
    })
    if (response && 'document' in response) return response.document
    if (response) throw new RequestError(response.refused, response.details)
    throw new RequestError(`${name} is too large to show.`, { status: 422 })
  } finally {
    // Runs on success too, so that neither the timer nor the thread outlives the call.
    clearTimeout(timer)
    void worker.terminate()
  }
}
