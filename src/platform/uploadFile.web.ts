// A blob stays on the disk until the request reads it.
import type { UploadRequest } from './uploadFile'
import { postWithProgress, type UploadResponse } from './uploadRequest'

export type { UploadRequest }

export async function uploadFile({ body, ...options }: UploadRequest): Promise<UploadResponse> {
  if (body instanceof Uint8Array) return postWithProgress(options, body)
  return postWithProgress(options, await (await fetch(body.uri)).blob())
}
