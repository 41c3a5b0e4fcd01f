// Sends a file and tells how much has gone: the one thing that `fetch` can't do. A file on the phone goes from its
// disk to the network without passing through the app's memory.
import { File } from 'expo-file-system'
import { sendBody, type UploadAnswer, type UploadOptions } from './uploadRequest'

export interface Upload extends UploadOptions {
  body: Uint8Array<ArrayBuffer> | { uri: string }
}

/** Gives the answer whatever its status, and rejects when there is none. */
export async function upload({ body, ...options }: Upload): Promise<UploadAnswer> {
  if (body instanceof Uint8Array) return sendBody(options, body)
  const { url, headers, signal, onProgress } = options
  const answer = await new File(body.uri).upload(url, {
    headers,
    signal,
    onProgress: ({ bytesSent, totalBytes }) => {
      if (totalBytes > 0) onProgress?.(bytesSent / totalBytes)
    },
  })
  return { status: answer.status, text: answer.body }
}
