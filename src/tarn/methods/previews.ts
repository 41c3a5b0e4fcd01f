// What the computer makes of a file, or of a server that runs on it, so that the phone can show it.
import { addressPart } from '@tarn/shared/addressPart'
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { grantFor } from '../adapter/grantFor'
import { type DocPreview, docPreview } from '../files/docPreview'
import { isLoopbackUrl } from '../files/loopback'
import type { MediaRef } from '../files/mediaRef'
import { baseName, callsAnotherHost, isAbsolutePath, joinPath } from '../files/paths'
import { TarnRpcError } from '../link/failures'
import { computerOrigin, credentialHeaders } from '../media/computerAddresses'
import { id, or, read, record, type Shape, text } from '../shapes/shapes'
import { fileMeant, projectFolderOf } from './filesMeant'
import { libraryItem } from './library'
import { localFileQuery, unloadable } from './media'

interface PreviewQuestion {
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

const session = record({
  token: or(text, ''),
  previewPath: id,
  originLabel: or(text, ''),
  expiresAt: or(text, ''),
})

export const previewsModule = {
  methods: {
    async 'media.localHtmlPreview'(computer: Computer, { ref }: PreviewQuestion): Promise<PreviewPage> {
      const { grant, name } = await granted(computer, ref)
      const place = `/api/local-html/${addressPart(grant)}/${addressPart(name)}`
      return { uri: computerOrigin(computer.credentials) + place, grant }
    },

    async 'media.localPdfViewer'(computer: Computer, { ref }: PreviewQuestion): Promise<PreviewPage> {
      const { grant } = await granted(computer, ref)
      const place = `/api/local-pdf-viewer/${addressPart(grant)}`
      return { uri: computerOrigin(computer.credentials) + place, grant }
    },

    async 'media.localDocPreview'(computer: Computer, { ref }: PreviewQuestion): Promise<DocPreview> {
      const query = await localFileQuery(computer, ref)
      const failure = t("Couldn't load preview.")
      return fetched(computer, `/api/local-doc-preview?${query}`, {}, docPreview, failure)
    },

    /** Only for servers of the computer itself: it would ask any other site in its own name. */
    async 'media.localPreviewSession'(
      computer: Computer,
      { url }: { url: string },
    ): Promise<LocalPreviewSession> {
      const failure = t("Couldn't reach local dev server")
      const address = url.trim()
      if (!isLoopbackUrl(address)) throw new TarnRpcError(failure)
      const question = {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ url: address }),
      }
      const answer = await fetched(computer, '/api/local-preview/session', question, session, failure)
      const previewPath = answer.previewPath.replace(/^(?!\/)/, '/')
      return { ...answer, previewPath, url: computerOrigin(computer.credentials) + previewPath }
    },
  },
} satisfies FeatureModule

async function fetched<Answer>(
  { phone, credentials }: Computer,
  place: string,
  { headers, ...question }: { method?: string; headers?: Record<string, string>; body?: string },
  shape: Shape<Answer>,
  failure: string,
): Promise<Answer> {
  const reply = await phone.fetch(computerOrigin(credentials) + place, {
    ...question,
    headers: { ...credentialHeaders(credentials), ...headers },
  })
  // What can't be read fails below.
  const answer = reply.ok
    ? read(shape, await reply.json().catch(() => null), place.split('?', 1)[0] ?? '')
    : null
  if (answer === null) throw new TarnRpcError(failure)
  return answer
}

/** A grant for the file, wherever it lies, and the name that its page goes by. */
async function granted(computer: Computer, ref: MediaRef): Promise<{ grant: string; name: string }> {
  const path = await absolutePath(computer, ref)
  const grant = await grantFor(computer, path)
  return grant ? { grant, name: baseName(path) } : unloadable()
}

async function absolutePath(computer: Computer, ref: MediaRef): Promise<string> {
  if ('libraryId' in ref) return (await libraryItem(computer, ref.libraryId)).path
  if (!('path' in ref)) return unloadable()
  const meant = await fileMeant(computer, ref)
  const { path } = meant
  const cwd = await projectFolderOf(computer, meant)
  if (callsAnotherHost(path, cwd)) return unloadable()
  if (isAbsolutePath(path)) return path
  return cwd ? joinPath(cwd, path) : unloadable()
}
