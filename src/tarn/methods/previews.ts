// What the computer makes of a file, or of a server that runs on it, so that the phone can show it.
import { addressPart } from '@tarn/shared/addressPart'
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { requestFilePreviewGrant } from '../adapter/requestFilePreviewGrant'
import { type DocPreview, docPreviewShape } from '../files/docPreview'
import { isLoopbackUrl } from '../files/loopback'
import type { MediaRef } from '../files/mediaRef'
import { baseName, isAbsolutePath, isPathOnOtherHost, joinPath } from '../files/paths'
import { TarnRpcError } from '../link/failures'
import { computerWebOrigin, createAuthorizationHeaders } from '../media/computerUrls'
import { id, or, readValue, record, type Shape, text } from '../shapes/shapes'
import { libraryItem } from './library'
import { createLocalFileQueryString, throwCannotLoadFile } from './media'
import { findProjectFolder, resolveMentionedFile } from './resolveMentionedFiles'

interface PreviewParams {
  ref: MediaRef
}

/** A page that a web view can load without any credential: the address holds a grant for this one file. */
interface PreviewPage {
  uri: string
  grant: string
}

export interface LocalPreviewSession {
  token: string
  previewPath: string
  /** Where the phone reaches the server. */
  url: string
  /** Of the server on the computer. */
  originLabel: string
  expiresAt: string
}

const sessionResponse = record({
  token: or(text, ''),
  previewPath: id,
  originLabel: or(text, ''),
  expiresAt: or(text, ''),
})

export const previewsModule = {
  methods: {
    async 'media.localHtmlPreview'(computer: Computer, { ref }: PreviewParams): Promise<PreviewPage> {
      const { grant, name } = await requestGrant(computer, ref)
      const path = `/api/local-html/${addressPart(grant)}/${addressPart(name)}`
      return { uri: computerWebOrigin(computer.credentials) + path, grant }
    },

    async 'media.localPdfViewer'(computer: Computer, { ref }: PreviewParams): Promise<PreviewPage> {
      const { grant } = await requestGrant(computer, ref)
      const path = `/api/local-pdf-viewer/${addressPart(grant)}`
      return { uri: computerWebOrigin(computer.credentials) + path, grant }
    },

    async 'media.localDocPreview'(computer: Computer, { ref }: PreviewParams): Promise<DocPreview> {
      const query = await createLocalFileQueryString(computer, ref)
      const failure = t("Couldn't load preview.")
      return fetchJson(computer, `/api/local-doc-preview?${query}`, {}, docPreviewShape, failure)
    },

    /** Only for servers of the computer itself: it would ask any other site in its own name. */
    async 'media.localPreviewSession'(
      computer: Computer,
      { url }: { url: string },
    ): Promise<LocalPreviewSession> {
      const failure = t("Couldn't reach local dev server")
      const address = url.trim()
      if (!isLoopbackUrl(address)) throw new TarnRpcError(failure)
      const request = {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ url: address }),
      }
      const session = await fetchJson(
        computer,
        '/api/local-preview/session',
        request,
        sessionResponse,
        failure,
      )
      const previewPath = session.previewPath.replace(/^(?!\/)/, '/')
      return { ...session, previewPath, url: computerWebOrigin(computer.credentials) + previewPath }
    },
  },
} satisfies FeatureModule

async function fetchJson<Answer>(
  { phone, credentials }: Computer,
  path: string,
  { headers, ...init }: { method?: string; headers?: Record<string, string>; body?: string },
  shape: Shape<Answer>,
  failure: string,
): Promise<Answer> {
  const response = await phone.fetch(computerWebOrigin(credentials) + path, {
    ...init,
    headers: { ...createAuthorizationHeaders(credentials), ...headers },
  })
  // What can't be read fails below.
  const result = response.ok
    ? readValue(shape, await response.json().catch(() => null), path.split('?', 1)[0] ?? '')
    : null
  if (result === null) throw new TarnRpcError(failure)
  return result
}

/** A grant for the file, wherever it lies, and the name that its page goes by. */
async function requestGrant(computer: Computer, ref: MediaRef): Promise<{ grant: string; name: string }> {
  const path = await findAbsolutePath(computer, ref)
  const grant = await requestFilePreviewGrant(computer, path)
  return grant ? { grant, name: baseName(path) } : throwCannotLoadFile()
}

async function findAbsolutePath(computer: Computer, ref: MediaRef): Promise<string> {
  if ('libraryId' in ref) return (await libraryItem(computer, ref.libraryId)).path
  if (!('path' in ref)) return throwCannotLoadFile()
  const file = await resolveMentionedFile(computer, ref)
  const { path } = file
  const cwd = await findProjectFolder(computer, file)
  if (isPathOnOtherHost(path, cwd)) return throwCannotLoadFile()
  if (isAbsolutePath(path)) return path
  return cwd ? joinPath(cwd, path) : throwCannotLoadFile()
}
