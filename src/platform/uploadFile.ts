// Uploads a file and reports the progress, which `fetch` can't do. Files on the phone are sent directly from the disk,
// without loading them into memory.
import { File } from 'expo-file-system'
import { postWithProgress, type UploadOptions, type UploadResponse } from './uploadRequest'

export interface UploadRequest extends UploadOptions {
  body: Uint8Array<ArrayBuffer> | { uri: string }
}

/** Resolves with every response, even one with an error status. Rejects if there is no response. */
export async function uploadFile({ body, ...options }: UploadRequest): Promise<UploadResponse> {
  if (body instanceof Uint8Array) return postWithProgress(options, body)
  const { url, headers, signal, onProgress } = options
  const response = await new File(body.uri).upload(url, {
    headers,
    signal,
    onProgress: ({ bytesSent, totalBytes }) => {
      if (totalBytes > 0) onProgress?.(bytesSent / totalBytes)
    },
  })
  return { status: response.status, text: response.body }
}
