// Sends a file and tells how much has gone: the one thing that `fetch` can't do. A file on the phone goes from its
// disk to the network without passing through the app's memory.
import { File } from 'expo-file-system'
import { postWithProgress, type UploadOptions, type UploadResponse } from './uploadRequest'

export interface UploadRequest extends UploadOptions {
  body: Uint8Array<ArrayBuffer> | { uri: string }
}

/** Gives the answer whatever its status, and rejects when there is none. */
export async function upload({ body, ...options }: UploadRequest): Promise<UploadResponse> {
  if (body instanceof Uint8Array) return postWithProgress(options, body)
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
