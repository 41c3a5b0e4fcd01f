// Sends bytes and tells how much has gone: the one thing that `fetch` can't do.
export interface Upload {
  url: string
  headers: Record<string, string>
  body: Uint8Array<ArrayBuffer>
  signal?: AbortSignal
  /** A share from 0 to 1. */
  onProgress?: (share: number) => void
}

/** Gives the answer whatever its status, and rejects when there is none. */
export function upload({ url, headers, body, signal, onProgress }: Upload) {
  return new Promise<{ status: number; text: string }>((resolve, reject) => {
    const request = new XMLHttpRequest()
    const abort = () => request.abort()
    const fail = () => reject(new Error('The upload ended without an answer'))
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
