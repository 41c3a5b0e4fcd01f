// Uploads data with `XMLHttpRequest`, which reports the progress.
export interface UploadOptions {
  url: string
  headers: Record<string, string>
  signal?: AbortSignal
  /** `share` is a number from 0 to 1. */
  onProgress?: (share: number) => void
}

export interface UploadResponse {
  status: number
  text: string
}

export function postWithProgress(
  { url, headers, signal, onProgress }: UploadOptions,
  body: Uint8Array<ArrayBuffer> | Blob,
): Promise<UploadResponse> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    const abort = () => request.abort()
    const fail = () => reject(new Error('The upload ended without a response'))
    // The user may have removed the file while the browser was still reading it.
    if (signal?.aborted) return fail()
    request.open('POST', url)
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      if (lengthComputable && total > 0) onProgress?.(loaded / total)
    }
    request.onload = () => resolve({ status: request.status, text: request.responseText })
    request.onerror = fail
    request.onabort = fail
    request.onloadend = () => signal?.removeEventListener('abort', abort)
    signal?.addEventListener('abort', abort)
    request.send(body)
  })
}
