// The other end of readApart: reads one document and ends.
import { parentPort, workerData } from 'node:worker_threads'
import { Refusal } from '../service/refusal.ts'
import { readDocument } from './readDocument.ts'

const { name, bytes } = workerData as { name: string; bytes: Uint8Array }
try {
  parentPort?.postMessage({ document: readDocument(name, Buffer.from(bytes)) })
} catch (error) {
  if (!(error instanceof Refusal)) throw error
  parentPort?.postMessage({ refused: error.message, details: error.details })
}
