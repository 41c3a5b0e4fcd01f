// Methods for the computer's space: pages, files that agents created in chats, versions, comments and drafts, which are
// edits that an agent suggests. The phone only sends the changes, and the computer applies them.
import { t } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { expectUnchanged, expectUnchangedOrDeleted, SEND_PROMPTLY } from '../adapter/expectUnchanged'
import { fetchWithTimeout } from '../adapter/fetchWithTimeout'
import { TarnRpcError } from '../link/requestErrors'
import { done, doneIf, type RequestOptionsWithTimeout } from '../link/validatedRequests'
import { computerWebOrigin, createAuthorizationHeaders } from '../media/computerUrls'
import { list, or, readValue, record, type ShapeValidator, type ShapeValue } from '../shapes/shapes'
import { createAnnotationJson } from '../space/pageAnnotations'
import {
  chatOutputFileShape,
  htmlAppResponseShape,
  htmlAppShape,
  inlinePageCommentShape,
  nonTextPageResponseShape,
  type PageRead,
  pageCommentShape,
  pageFolderShape,
  pageVersionShape,
  type SpacePage,
  spacePageResponseShape,
  spacePageShape,
  suggestedPageEditShape,
} from '../space/spaceResponseShapes'
import { matchesRequestedValues } from '../structuralEqual'
import { parseIsoTime } from '../tools/payloadValues'
import { readText } from './textFileMethods'

/** Page apps are requested over HTTP. Unlike the link, `fetch` has no time limit of its own. */
const APP_TIMEOUT_MS = 30_000

/** Sent with every request about pages. Null stands for all spaces. The phone never selects a single one. */
const ALL_SPACES = { scopeSpaceId: null }

interface RevisionParams {
  pageId: string
  /** The revision that the user saw. The computer refuses the change if the page has a newer one. */
  expectedRevision: number
}

export type PageMutation = { requestId?: string; askedAt?: number } & (
  | {
      op: 'create'
      title: string
      kind?: string
      spaceId?: string | null
      parentPageId?: string | null
      sourceThreadId?: string
      content?: string
    }
  | (RevisionParams & { op: 'rename'; title: string })
  | (RevisionParams & { op: 'update'; title?: string; content?: string })
  | (RevisionParams & { op: 'pin'; pinned: boolean })
  | (RevisionParams & { op: 'trash' | 'restore' })
)

export const spaceModule = {
  methods: {
    'pages.spaces': (computer: ComputerClient, _: Record<never, never>) =>
      computer.query('pages.spaces', ALL_SPACES, record({ spaces: or(list(pageFolderShape), []) })),

    'pages.list': (computer: ComputerClient, { includeTrashed }: { includeTrashed?: boolean }) =>
      computer.query('pages.list', toPayload({ includeTrashed }), pagesResponse),

    'pages.read': (computer: ComputerClient, { pageId, revision }: { pageId: string; revision?: number }) =>
      computer.query('pages.read', toPayload({ pageId, revision }), spacePageResponseShape),

    'pageTypes.read': (
      computer: ComputerClient,
      { pageId, revision }: { pageId: string; revision?: number },
    ) => computer.query('pageTypes.read', toPayload({ pageId, revision }), nonTextPageResponseShape),

    'pages.outputs': (computer: ComputerClient, { includeTrashed }: { includeTrashed?: boolean }) =>
      computer.query('pages.outputs', toPayload({ includeTrashed }), outputsResponse),

    'pages.outputState': (
      computer: ComputerClient,
      { outputId, action }: { outputId: string; action: 'trash' },
    ) =>
      computer.sendOnce('pages.outputState', toPayload({ outputId, action }), done, async () => {
        const { outputs } = await computer.query('pages.outputs', toPayload({}), outputsResponse)
        return doneIf(!outputs.some(({ id }) => id === outputId))
      }),

    /** Newest first. */
    'pages.versions': (
      computer: ComputerClient,
      { pageId, limit, beforeRevision }: { pageId: string; limit?: number; beforeRevision?: number },
    ) =>
      computer.query(
        'pages.versions',
        toPayload({ pageId, summaryOnly: true, limit, beforeRevision }),
        record({ versions: or(list(pageVersionShape), []) }),
      ),

    'pages.comments': (computer: ComputerClient, { pageId }: { pageId: string }) =>
      computer.query(
        'pages.comments',
        toPayload({ pageId }),
        record({ comments: or(list(pageCommentShape), []) }),
      ),

    'pages.textComments': (computer: ComputerClient, { pageId }: { pageId: string }) =>
      computer.query('pages.textComments', toPayload({ pageId }), notesResponse),

    /**
     * A retry can't save a note twice, because the note's id is derived from the command id. A note is deleted only if
     * its replies are still those that the user saw (`seen`).
     */
    async 'pages.textCommentMutate'(computer: ComputerClient, change: TextCommentChange, commandId: string) {
      if (change.op === 'save') {
        const now = computer.phone.clock.now()
        return computer.sendWithRetry(
          'pages.textCommentMutate',
          toPayload(toTextComment(change, commandId, now)),
          done,
        )
      }
      const { seen, ...payload } = change
      const fetchThread = async (options: RequestOptionsWithTimeout) => {
        const { comments } = await computer.query(
          'pages.textComments',
          toPayload({ pageId: change.pageId }),
          notesResponse,
          options,
        )
        return comments.find(({ id }) => id === change.commentId)?.thread
      }
      return computer.sendIfUnchanged(
        'pages.textCommentMutate',
        toPayload(payload),
        done,
        async options => doneIf((await fetchThread(options)) === undefined),
        async options => expectUnchangedOrDeleted(seen, await fetchThread(options)),
      )
    },

    'pages.drafts': (
      computer: ComputerClient,
      { pageId, includeResolved }: { pageId: string; includeResolved?: boolean },
    ) => computer.query('pages.drafts', toPayload({ pageId, includeResolved }), draftsResponse),

    async 'pages.draftsMutate'(
      computer: ComputerClient,
      {
        draftIds,
        seen,
        ...decision
      }: {
        pageId: string
        draftIds: readonly string[]
        action: 'accept' | 'discard'
        revision?: number
        /** The draft to accept, as the user saw it. */
        seen?: ShapeValue<typeof draftsResponse>['drafts'][number]
      },
    ) {
      if (seen && decision.action === 'accept') {
        const openDrafts = await computer.query(
          'pages.drafts',
          toPayload({ pageId: decision.pageId }),
          draftsResponse,
          SEND_PROMPTLY,
        )
        expectUnchanged(
          seen,
          openDrafts.drafts.find(({ id }) => id === seen.id),
        )
      }
      const payload = toPayload({ op: 'resolve', ...decision, draftIds: [...draftIds] })
      const checkOutcome = async (options: RequestOptionsWithTimeout) => {
        const all = toPayload({ pageId: decision.pageId, includeResolved: true })
        const currentDrafts = await computer.query('pages.drafts', all, draftsResponse, options)
        const isOpen = currentDrafts.drafts.some(
          ({ id, status }) => status === 'open' && draftIds.includes(id),
        )
        return isOpen ? null : currentDrafts
      }
      return computer.sendOnce('pages.draftsMutate', payload, draftsResponse, checkOutcome)
    },

    async 'pages.mutate'(computer: ComputerClient, { requestId, askedAt, ...change }: PageMutation) {
      const payload = { ...normalizeMutation(change), requestId: requestId?.trim() || computer.phone.newId() }
      const checkOutcome = (since: number, options: RequestOptionsWithTimeout) =>
        findChangedPage(computer, change, since, options)
      const response = await computer.sendWithRetry(
        'pages.mutate',
        toPayload(payload),
        spacePageResponseShape,
        {
          checkOutcome,
          firstAttemptAt: askedAt,
        },
      )
      if (change.op === 'create') createdPageIds.add(response.page.id)
      return response
    },

    /** Reads a file from a library other than the user's own, for example a hub's library. */
    'space.libraryText': (computer: ComputerClient, { root, path }: { root: string; path: string }) =>
      readText(computer, { cwd: root, relativePath: path }, path),

    'pageApps.list': async (
      computer: ComputerClient,
      { includeTrashed = false }: { includeTrashed?: boolean },
    ) => postToPageApps(computer, 'list', { includeTrashed }, record({ apps: or(list(htmlAppShape), []) })),

    'pageApps.read': (computer: ComputerClient, { appId, revision }: { appId: string; revision?: number }) =>
      postToPageApps(computer, 'read', { appId, revision }, htmlAppResponseShape),
  },
} satisfies FeatureModule

const pagesResponse = record({ pages: or(list(spacePageShape), []) })
const outputsResponse = record({ outputs: or(list(chatOutputFileShape), []) })
const notesResponse = record({ comments: or(list(inlinePageCommentShape), []) })
const draftsResponse = record({ drafts: or(list(suggestedPageEditShape), []) })

/** Adds the scope and leaves out undefined fields, because the computer refuses some fields if they are empty. */
function toPayload(params: object): object {
  return {
    ...ALL_SPACES,
    ...Object.fromEntries(Object.entries(params).filter(([, value]) => value !== undefined)),
  }
}

interface NewNote {
  op: 'save'
  pageId: string
  quote: string
  note: string
}

type TextCommentChange =
  | NewNote
  /** `seen` is the note's thread with all replies. */
  | { op: 'delete'; pageId: string; commentId: string; seen: string }

function toTextComment({ op, pageId, quote, note }: NewNote, commandId: string, now: number): object {
  const commentId = commandId.replace(/[^\w-]/g, '')
  return { op, pageId, commentId, thread: createAnnotationJson(quote, note, commandId, now) }
}

function normalizeMutation(change: PageMutation): object {
  if (change.op === 'create') {
    const { kind = 'page', spaceId = null, parentPageId = null } = change
    return { ...change, title: change.title.trim(), kind, spaceId, parentPageId }
  }
  if (change.op === 'rename') return { ...change, op: 'update', title: change.title.trim() }
  return change.op === 'update' ? { ...change, title: change.title?.trim() } : change
}

/**
 * Ids of new pages that the computer has confirmed. If the response for another similar page is lost, the phone must
 * not mistake one of these for it.
 */
const createdPageIds = new Set<string>()

/**
 * Returns the page if the change has already been made, otherwise null. A new page is recognized by its title and
 * content, because its id isn't known.
 */
async function findChangedPage(
  computer: ComputerClient,
  change: PageMutation,
  since: number,
  options: RequestOptionsWithTimeout,
): Promise<PageRead | null> {
  const { pages } = await computer.query(
    'pages.list',
    toPayload({ includeTrashed: true }),
    pagesResponse,
    options,
  )
  const isCandidate = ({ id, createdAt }: SpacePage) =>
    'pageId' in change ? id === change.pageId : parseIsoTime(createdAt) > since && !createdPageIds.has(id)
  const requested = normalizeMutation(change)
  const matchesChange = ({ title, pinned, trashedAt }: SpacePage) =>
    matchesRequestedValues({ ...requested, title, pinned }, requested) &&
    (trashedAt !== null) === (change.op === 'trash')
  for (const { id: pageId } of pages.filter(each => isCandidate(each) && matchesChange(each))) {
    const response = await computer.query(
      'pages.read',
      toPayload({ pageId }),
      spacePageResponseShape,
      options,
    )
    if (matchesRequestedValues({ ...change, content: response.content }, change)) return response
  }
  return null
}

async function postToPageApps<Answer>(
  { phone, credentials }: ComputerClient,
  action: 'list' | 'read',
  params: Record<string, unknown>,
  shape: ShapeValidator<Answer>,
): Promise<Answer> {
  const createError = () => new TarnRpcError(t("Couldn't load the apps in your space."))
  const path = `/api/page-apps/${action}`
  const request = {
    method: 'POST',
    headers: { ...createAuthorizationHeaders(credentials), 'content-type': 'application/json' },
    body: JSON.stringify(toPayload(params)),
  }
  const url = computerWebOrigin(credentials) + path
  const json = await fetchWithTimeout(phone, APP_TIMEOUT_MS, url, request, reply =>
    reply.ok ? reply.json() : null,
  ).catch(() => null)
  // Validate only an actual response, because a refusal or a lost connection must not be logged as malformed data.
  const result = json === null ? null : readValue(shape, json, path)
  if (result === null) throw createError()
  return result
}
