// The worker thread of `readDocumentInWorker`. It reads one document and ends.
import { parentPort, workerData } from 'node:worker_threads'
import { RequestError } from '../service/requestError.ts'
import { extractDocumentContent } from './extractDocumentContent.ts'

const { name, bytes } = workerData as { name: string; bytes: Uint8Array }
try {
  parentPort?.postMessage({ document: extractDocumentContent(name, Buffer.from(bytes)) })
} catch (error) {
  if (!(error instanceof RequestError)) throw error
  parentPort?.postMessage({ refused: error.message, details: error.details })
}
