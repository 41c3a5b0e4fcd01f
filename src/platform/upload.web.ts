// The browser's twin: a blob stays on disk until the request reads it.
import type { Upload } from './upload'
import { sendBody, type UploadAnswer } from './uploadRequest'

export type { Upload }

export async function upload({ body, ...options }: Upload): Promise<UploadAnswer> {
  if (body instanceof Uint8Array) return sendBody(options, body)
  return sendBody(options, await (await fetch(body.uri)).blob())
}
