// Requests for the user's space, which contains pages, apps and files. A change is rejected if the page has changed
// since the phone read it. In the requests, "spaces" and "spaceId" refer to the folders of the space.
import type { ApiEndpoints, HttpRequest } from '../service/endpoints.ts'
import {
  type JsonObject,
  readListField,
  readNumberFieldOrDefault,
  readOptionalBooleanField,
  readOptionalChoiceField,
  readOptionalTextField,
  readTextField,
} from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'
import {
  applyDraftEdits,
  pageMarkdown,
  pageTextToEditorJson,
  SPACE_PAGE_KINDS,
  type SpacePageDraft,
  type SpacePageStore,
  type StoredSpacePage,
} from '../workspace/spacePageStore.ts'

/**
 * This author goes on every revision made through changePage and on new pages. Accepted
 * suggestions are recorded under "agent" instead, so the two stay distinguishable in the version
 * history.
 */
const LOCAL_USER = 'local-user'
/**
 * The limit applies to the trimmed title. The error text in readTitle spells out the number, so
 * both must change together.
 */
const MAX_TITLE_LENGTH = 300

export function spaceEndpoints(workspace: DesktopWorkspace): ApiEndpoints {
  const { space } = workspace
  const timestamp = () => workspace.currentIsoTime()
  const requestedPage = (payload: JsonObject) => space.getPage(readTextField(payload, 'pageId'))
  // This is a function so that each rejected request throws its own error object. Both changePage
  // and resolveDrafts use it.
  const revisionConflictError = () =>
    new RequestError('The page was changed in the meantime. Open it again.', { code: 'CONFLICT' })

  // Takes either a whole stored page or one of its versions, since both have `page` and `held`.
  // Stored rich content wins. Otherwise it is derived from the text, but only for the kind "page".
  // For other kinds the response has no `richContent` key at all.
  function pageResponse({ page, held: pageContent }: Pick<StoredSpacePage, 'page' | 'held'>) {
    const { content, richContent = page.kind === 'page' ? pageTextToEditorJson(content) : undefined } =
      pageContent
    return { page, content, ...(richContent !== undefined && { richContent }) }
  }

  /** Returns the page at the requested revision, or its current state if the request has no revision. */
  function requestedVersion(payload: JsonObject): Pick<StoredSpacePage, 'page' | 'held'> {
    const storedPage = requestedPage(payload)
    if (payload.revision === undefined) return storedPage
    // The comparison is strict, so a revision sent as the text "3" doesn't match the number 3 and
    // ends in NOT_FOUND.
    const version = storedPage.versions.find(({ page }) => page.revision === payload.revision)
    if (!version) throw new RequestError('There is no such version.', { code: 'NOT_FOUND' })
    return version
  }

  // Carries out one change and returns the stored page that results. Every operation except
  // "create" needs an existing page and the revision that the phone last saw, and every one of
  // them adds a revision instead of overwriting the current one.
  function changePage(payload: JsonObject): StoredSpacePage {
    const op = readOptionalChoiceField(payload, 'op', ['create', 'update', 'pin', 'trash', 'restore'])
    if (op === 'create') return createPage(payload)
    const { page } = requestedPage(payload)
    // A request without `expectedRevision` fails here too, because undefined never equals a
    // revision. For example, if the phone read revision 4 and the page is now at 5, the phone has
    // to open the page again.
    if (payload.expectedRevision !== page.revision) throw revisionConflictError()
    const addRevision = (operation: string, fields: object) =>
      space.addPageRevision(page.id, { author: LOCAL_USER, operation, ...fields })
    switch (op) {
      case 'update': {
        // An absent title means "leave it alone", whereas a title that is present must pass
        // readTitle. The same distinction decides below which parts go into the revision.
        const title = payload.title === undefined ? undefined : readTitle(payload)
        const content = readOptionalTextField(payload, 'content')
        if (title === undefined && content === undefined)
          throw new RequestError('There is nothing to change.')
        // A change of the title alone is recorded as "rename". As soon as the text is part of it,
        // even together with a title, the operation is "update".
        return addRevision(content === undefined ? 'rename' : 'update', {
          ...(title !== undefined && { page: { title } }),
          ...(content !== undefined && { held: { content } }),
        })
      }
      case 'pin': {
        const pinned = readOptionalBooleanField(payload, 'pinned')
        // Without this check, a missing value would be falsy and would unpin the page.
        if (pinned === undefined) throw new RequestError('"pinned" must be true or false.')
        return addRevision(pinned ? 'pin' : 'unpin', { page: { pinned } })
      }
      case 'trash':
        return addRevision('trash', { page: { trashedAt: timestamp() } })
      case 'restore':
        return addRevision('restore', { page: { trashedAt: null } })
      default:
        throw new RequestError('"op" is missing.')
    }
  }

  // Checks the folder, the parent page and the chat that the new page refers to before it stores
  // anything, so a bad reference leaves the space unchanged. No `expectedRevision` is needed,
  // because there is no earlier state to conflict with.
  function createPage(payload: JsonObject): StoredSpacePage {
    const spaceId = readOptionalTextField(payload, 'spaceId') ?? null
    // A folder in the trash counts as missing, so no new page can be put into it.
    if (
      spaceId &&
      !space.currentState.spaces.some(({ id, trashedAt }) => id === spaceId && trashedAt === null)
    )
      throw new RequestError('There is no such folder.', { code: 'NOT_FOUND' })
    const parentPageId = readOptionalTextField(payload, 'parentPageId') ?? null
    // Throws if the page doesn't exist.
    if (parentPageId) space.getPage(parentPageId)
    const sourceThreadId = readOptionalTextField(payload, 'sourceThreadId') ?? null
    if (sourceThreadId && !workspace.findThreadStore(sourceThreadId))
      throw new RequestError('There is no such chat.')
    const kind = readOptionalChoiceField(payload, 'kind', SPACE_PAGE_KINDS)
    const content = readOptionalTextField(payload, 'content')
    // The title is read while the arguments are built, so an invalid one throws before the store
    // is called.
    return space.createPage(
      { title: readTitle(payload), kind, spaceId, parentPageId, sourceThreadId, content },
      LOCAL_USER,
    )
  }

  // Apps are stored among the pages but left out of "pages.list". Phones get them from the
  // "/api/page-apps" routes below.
  const requests: ApiEndpoints['requests'] = {
    'pages.spaces': () => ({ spaces: space.currentState.spaces }),
    'pages.list': payload => ({
      pages: visibleItems(
        payload,
        space.currentState.pages.filter(({ app }) => !app).map(({ page }) => page),
      ),
    }),
    'pages.read': payload => pageResponse(requestedVersion(payload)),
    'pageTypes.read'(payload) {
      const { page, held: pageContent } = requestedVersion(payload)
      if (pageContent.data === undefined)
        throw new RequestError('This page has only text.', { code: 'NOT_FOUND' })
      // `dataRevision` comes from the version that was found, so a request for an older revision
      // gets that older number along with its data.
      return { page, kind: page.kind, data: pageContent.data, dataRevision: page.revision }
    },
    'pages.mutate'(payload) {
      const requestId = readTextField(payload, 'requestId')
      // Makes repeated requests harmless: a request id that is already in `done` changes nothing.
      // The answer is the page as it is now, not as it was after the first attempt. If the first
      // attempt led to revision 4 and someone has since made revision 5, the repeat returns 5.
      const changedPageId = space.currentState.done[requestId]
      if (changedPageId) return pageResponse(space.getPage(changedPageId))
      const changed = changePage(payload)
      // The id is recorded only after the change has succeeded, so a rejected request can be sent
      // again with the same id. `done` is read here, after the change, so that the update builds
      // on the latest state.
      space.updateState({ done: { ...space.currentState.done, [requestId]: changed.page.id } })
      return pageResponse(changed)
    },
    'pages.outputs': payload => ({ outputs: visibleItems(payload, space.currentState.outputs) }),
    'pages.outputState'(payload) {
      const outputId = readTextField(payload, 'outputId')
      if (readTextField(payload, 'action') !== 'trash') throw new RequestError('"action" must be "trash".')
      // Without this check, an unknown id would pass through the map below without effect and look
      // like a success.
      if (!space.currentState.outputs.some(({ id }) => id === outputId))
        throw new RequestError('This file is no longer there.', { code: 'NOT_FOUND' })
      const trashed = { trashedAt: timestamp() }
      space.updateState({
        outputs: space.currentState.outputs.map(each =>
          each.id === outputId ? { ...each, ...trashed } : each,
        ),
      })
    },
    'pages.versions'(payload) {
      // Infinity lets every revision through when the phone asks for the first batch.
      const before = readNumberFieldOrDefault(payload, 'beforeRevision', Number.POSITIVE_INFINITY)
      const versions = requestedPage(payload).versions.filter(({ page }) => page.revision < before)
      // Reversing in place is fine here, because the filter above has already made a new array.
      // With stored revisions 1 to 5, `beforeRevision` 4 and `limit` 2, the filter keeps 1, 2, 3
      // and the result is 3, 2. The phone can then ask for those before 2.
      const listedVersions = versions.reverse().slice(0, readNumberFieldOrDefault(payload, 'limit', 50))
      // `held` is removed from each version in both cases. Only its text is put back, as
      // `content`, unless the phone asked for summaries.
      return {
        versions: listedVersions.map(({ held: pageContent, ...version }) =>
          payload.summaryOnly === true ? version : { ...version, content: pageContent.content },
        ),
      }
    },
    'pages.comments': payload => ({ comments: requestedPage(payload).comments }),
    'pages.textComments': payload => ({ comments: requestedPage(payload).textComments }),
    'pages.textCommentMutate'(payload) {
      const { page } = requestedPage(payload)
      const id = readTextField(payload, 'commentId')
      if (!/^[\w-]+$/.test(id)) throw new RequestError('"commentId" isn’t a valid id.')
      const isSaved = readOptionalChoiceField(payload, 'op', ['save', 'delete']) === 'save'
      // Deleting yields an empty list, so the same update below serves both operations. The thread
      // text is required only for saving.
      const saved = isSaved ? [{ id, thread: readTextField(payload, 'thread') }] : []
      // The old comment with this id is dropped before the new one is appended, so ids stay unique
      // and an edited comment moves to the end. This doesn't add a page revision, so commenting
      // never causes a conflict for someone who is editing the text.
      space.updatePage(page.id, storedPage => ({
        ...storedPage,
        textComments: [...storedPage.textComments.filter(comment => comment.id !== id), ...saved],
      }))
    },
    'pages.drafts': payload => ({
      drafts: requestedPage(payload).drafts.filter(
        ({ status }) => payload.includeResolved === true || status === 'open',
      ),
    }),
    'pages.draftsMutate': payload => resolveDrafts(payload),
  }

  // Accepts or discards suggested edits. Accepting first adds a revision with the edited text and
  // then marks the drafts, while discarding only marks them. If an edit can't be applied and
  // throws, the drafts therefore stay open.
  function resolveDrafts(payload: JsonObject) {
    const { page, held: pageContent, drafts } = requestedPage(payload)
    if (readTextField(payload, 'op') !== 'resolve') throw new RequestError('"op" must be "resolve".')
    const action = readOptionalChoiceField(payload, 'action', ['accept', 'discard'])
    const ids = readListField(payload, 'draftIds')
    // The result follows the order of the page's drafts, not that of `draftIds`. The edits are
    // later applied in this order.
    const chosen = drafts.filter(({ id, status }) => status === 'open' && ids.includes(id))
    // The request succeeds completely or not at all. If three ids are sent and one of them has
    // already been resolved, two drafts are chosen, 2 < 3, and nothing changes.
    if (!action || chosen.length === 0 || chosen.length < ids.length)
      throw new RequestError('This suggestion is no longer open.', { code: 'NOT_FOUND' })
    // Unlike `expectedRevision` in changePage, the revision is optional here and is compared only
    // if the phone sends it.
    if (payload.revision !== undefined && payload.revision !== page.revision) throw revisionConflictError()
    if (action === 'accept') {
      // Each draft is applied to the text that the previous one produced, so several accepted
      // drafts end up in a single new revision.
      const content = chosen.reduce((text, { ops }) => applyDraftEdits(text, ops), pageMarkdown(pageContent))
      space.addPageRevision(page.id, { author: 'agent', operation: 'update', held: { content } })
    }
    const status: SpacePageDraft['status'] = action === 'accept' ? 'accepted' : 'discarded'
    // `includes` compares by identity, so the stored drafts must still be the same objects that
    // were read at the top. The revision added in between must not replace them with copies.
    return {
      drafts: space.updatePage(page.id, storedPage => ({
        ...storedPage,
        drafts: storedPage.drafts.map(draft => (chosen.includes(draft) ? { ...draft, status } : draft)),
      })).drafts,
    }
  }

  return {
    requests,
    routes: [
      {
        pattern: 'POST /api/page-apps/list',
        // `flatMap` drops pages that aren't apps, because appSummaryOf returns an empty array for
        // them. The summaries keep `trashedAt`, which visibleItems needs.
        respond: async request => ({
          body: {
            apps: visibleItems(await request.json(), space.currentState.pages.flatMap(appSummaryOf)),
          },
        }),
      },
      { pattern: 'POST /api/page-apps/read', respond: request => appResponse(space, request) },
    ],
  }
}

/**
 * Returns an app's HTML at the requested revision, or at the current one. The errors carry an HTTP
 * status instead of a code, because this answers a route and not one of the named requests.
 */
async function appResponse(space: SpacePageStore, request: HttpRequest) {
  const payload = await request.json()
  const storedPage = space.currentState.pages.find(({ page, app }) => app && page.id === payload.appId)
  if (!storedPage) throw new RequestError('This app is no longer there.', { status: 404 })
  const { page, versions, app } = storedPage
  const revision = payload.revision ?? page.revision
  // The current revision is looked up in `versions` too, so the list must contain it. Otherwise,
  // even a request without a revision would fail.
  const version = versions.find(each => each.page.revision === revision)
  if (!version) throw new RequestError('There is no such version.', { status: 404 })
  const { capabilities } = app ?? {}
  // Only `html` belongs to the requested revision. The name, description and other details
  // describe the app as it is now.
  return { body: { app: appSummaryOf(storedPage)[0], revision, html: version.held.content, capabilities } }
}

/** Describes a page for the list of apps. The returned array is empty if the page isn't an app. */
function appSummaryOf({ page, app }: StoredSpacePage) {
  if (!app) return []
  // `kind`, `parentPageId` and `rootPageId` are taken out here just to keep them from the summary.
  // `pinned` is sent as `favorite`.
  const { kind, pinned, parentPageId, rootPageId, ...summary } = page
  return [{ ...summary, favorite: pinned, description: app.description }]
}

/**
 * Hides items in the trash unless the phone sends exactly `true` for `includeTrashed`.
 */
function visibleItems<Item extends { trashedAt: string | null }>(
  payload: JsonObject,
  items: readonly Item[],
): Item[] {
  return items.filter(({ trashedAt }) => trashedAt === null || payload.includeTrashed === true)
}

/**
 * The trimmed title is both checked and stored: "  Plan " becomes "Plan", and a title of nothing
 * but spaces is rejected as empty.
 */
function readTitle(payload: JsonObject): string {
  const title = readTextField(payload, 'title').trim()
  if (!title || title.length > MAX_TITLE_LENGTH)
    throw new RequestError('"title" must have 1 to 300 characters.')
  return title
}
