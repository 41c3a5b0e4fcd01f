// Methods that return previews of files, and of web servers that run on the computer.
import { addressPart } from '@tarn/shared/addressPart'
import { t } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { fetchWithTimeout } from '../adapter/fetchWithTimeout'
import { requestFilePreviewGrant } from '../adapter/requestFilePreviewGrant'
import { type DocPreview, docPreviewShape } from '../files/docPreview'
import { isLoopbackUrl } from '../files/loopback'
import type { MediaRef } from '../files/mediaRef'
import { baseName, isAbsolutePath, isNetworkPathOutsideProject, joinPath } from '../files/paths'
import { TarnRpcError } from '../link/requestErrors'
import { computerWebOrigin, createAuthorizationHeaders } from '../media/computerUrls'
import { id, or, readValue, record, type ShapeValidator, text } from '../shapes/shapes'
import { libraryItem } from './libraryMethods'
import { createFileQueryString, throwCannotLoadFile } from './mediaFileMethods'
import { findProjectFolder, resolveMentionedFile } from './resolveMentionedFiles'

interface PreviewParams {
  ref: MediaRef
}

/** A page that a web view can load without credentials, because its URL contains a grant for this one file. */
interface PreviewPage {
  uri: string
  grant: string
}

export interface LocalPreviewSession {
  token: string
  previewPath: string
  /** The URL at which the phone reaches the server. */
  url: string
  /** The server's own address on the computer, for display. */
  originLabel: string
  expiresAt: string
}

const sessionResponse = record({
  token: or(text, ''),
  previewPath: id,
  originLabel: or(text, ''),
  expiresAt: or(text, ''),
})

/** The computer may need a while to convert a long document. */
const DOCUMENT_TIMEOUT_MS = 120_000
const SESSION_TIMEOUT_MS = 30_000

export const previewsModule = {
  methods: {
    async 'media.localHtmlPreview'(computer: ComputerClient, { ref }: PreviewParams): Promise<PreviewPage> {
      const { grant, name } = await requestGrant(computer, ref)
      const path = `/api/local-html/${addressPart(grant)}/${addressPart(name)}`
      return { uri: computerWebOrigin(computer.credentials) + path, grant }
    },

    async 'media.localPdfViewer'(computer: ComputerClient, { ref }: PreviewParams): Promise<PreviewPage> {
      const { grant } = await requestGrant(computer, ref)
      const path = `/api/local-pdf-viewer/${addressPart(grant)}`
      return { uri: computerWebOrigin(computer.credentials) + path, grant }
    },

    async 'media.localDocPreview'(computer: ComputerClient, { ref }: PreviewParams): Promise<DocPreview> {
      const query = await createFileQueryString(computer, ref)
      const errorText = t("Couldn't load preview.")
      const path = `/api/local-doc-preview?${query}`
      return fetchJson(computer, path, DOCUMENT_TIMEOUT_MS, {}, docPreviewShape, errorText)
    },

    /**
     * Lets the phone open a web server that runs on the computer. Other sites are refused, because the computer would
     * send requests to them in its own name.
     */
    async 'media.localPreviewSession'(
      computer: ComputerClient,
      { url }: { url: string },
    ): Promise<LocalPreviewSession> {
      const errorText = t("Couldn't reach local dev server")
      const address = url.trim()
      if (!isLoopbackUrl(address)) throw new TarnRpcError(errorText)
      const request = {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ url: address }),
      }
      const session = await fetchJson(
        computer,
        '/api/local-preview/session',
        SESSION_TIMEOUT_MS,
        request,
        sessionResponse,
        errorText,
      )
      const previewPath = session.previewPath.replace(/^(?!\/)/, '/')
      return { ...session, previewPath, url: computerWebOrigin(computer.credentials) + previewPath }
    },
  },
} satisfies FeatureModule

async function fetchJson<Answer>(
  { phone, credentials }: ComputerClient,
  path: string,
  timeoutMs: number,
  { headers, ...init }: { method?: string; headers?: Record<string, string>; body?: string },
  shape: ShapeValidator<Answer>,
  errorText: string,
): Promise<Answer> {
  const json = await fetchWithTimeout(
    phone,
    timeoutMs,
    computerWebOrigin(credentials) + path,
    { ...init, headers: { ...createAuthorizationHeaders(credentials), ...headers } },
    // If the response can't be read, the result is null, and the next lines throw an error.
    response => (response.ok ? response.json().catch(() => null) : undefined),
  )
  const result = json === undefined ? null : readValue(shape, json, path.split('?', 1)[0] ?? '')
  if (result === null) throw new TarnRpcError(errorText)
  return result
}

/** Returns a grant for the file, and the file name for its URL. */
async function requestGrant(
  computer: ComputerClient,
  ref: MediaRef,
): Promise<{ grant: string; name: string }> {
  const path = await findAbsolutePath(computer, ref)
  const grant = await requestFilePreviewGrant(computer, path)
  return grant ? { grant, name: baseName(path) } : throwCannotLoadFile()
}

async function findAbsolutePath(computer: ComputerClient, ref: MediaRef): Promise<string> {
  if ('libraryId' in ref) return (await libraryItem(computer, ref.libraryId)).path
  if (!('path' in ref)) return throwCannotLoadFile()
  const file = await resolveMentionedFile(computer, ref)
  const { path } = file
  const cwd = await findProjectFolder(computer, file)
  if (isNetworkPathOutsideProject(path, cwd)) return throwCannotLoadFile()
  if (isAbsolutePath(path)) return path
  return cwd ? joinPath(cwd, path) : throwCannotLoadFile()
}
