// What phones ask of the space. A page that has changed since the phone read it is not written over.
import type { Area, HttpQuestion } from '../service/area.ts'
import { type Fields, list, numberOr, oneOf, optionalFlag, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import {
  type Draft,
  type KeptPage,
  PAGE_KINDS,
  type Space,
  withBlockIds,
  withOps,
} from '../workspace/space.ts'
import type { Workspace } from '../workspace/workspace.ts'

const ME = 'local-user'
const LONGEST_TITLE = 300

export function spaceArea(workspace: Workspace): Area {
  const { space } = workspace
  const at = () => workspace.at()
  const pageFrom = (payload: Fields) => space.page(text(payload, 'pageId'))
  const stale = () =>
    new Refusal('The page was changed in the meantime. Open it again.', { code: 'CONFLICT' })

  function readPage({ page, held }: Pick<KeptPage, 'page' | 'held'>) {
    const { content, richContent = page.kind === 'page' ? withBlockIds(content) : undefined } = held
    return { page, content, ...(richContent !== undefined && { richContent }) }
  }

  /** As it was at a revision, or as it is. */
  function asked(payload: Fields): Pick<KeptPage, 'page' | 'held'> {
    const kept = pageFrom(payload)
    if (payload.revision === undefined) return kept
    const version = kept.versions.find(({ page }) => page.revision === payload.revision)
    if (!version) throw new Refusal('There is no such version.', { code: 'NOT_FOUND' })
    return version
  }

  function mutate(payload: Fields): KeptPage {
    const op = oneOf(payload, 'op', ['create', 'update', 'pin', 'trash', 'restore'])
    if (op === 'create') return create(payload)
    const { page } = pageFrom(payload)
    if (payload.expectedRevision !== page.revision) throw stale()
    const change = (operation: string, fields: object) =>
      space.change(page.id, { author: ME, operation, ...fields })
    switch (op) {
      case 'update': {
        const title = payload.title === undefined ? undefined : titleFrom(payload)
        const content = optionalText(payload, 'content')
        if (title === undefined && content === undefined) throw new Refusal('There is nothing to change.')
        return change(content === undefined ? 'rename' : 'update', {
          ...(title !== undefined && { page: { title } }),
          ...(content !== undefined && { held: { content } }),
        })
      }
      case 'pin': {
        const pinned = optionalFlag(payload, 'pinned')
        if (pinned === undefined) throw new Refusal('"pinned" must be true or false.')
        return change(pinned ? 'pin' : 'unpin', { page: { pinned } })
      }
      case 'trash':
        return change('trash', { page: { trashedAt: at() } })
      case 'restore':
        return change('restore', { page: { trashedAt: null } })
      default:
        throw new Refusal('"op" is missing.')
    }
  }

  function create(payload: Fields): KeptPage {
    const spaceId = optionalText(payload, 'spaceId') ?? null
    if (spaceId && !space.now.spaces.some(({ id, trashedAt }) => id === spaceId && trashedAt === null))
      throw new Refusal('There is no such folder.', { code: 'NOT_FOUND' })
    const parentPageId = optionalText(payload, 'parentPageId') ?? null
    if (parentPageId) space.page(parentPageId)
    const sourceThreadId = optionalText(payload, 'sourceThreadId') ?? null
    if (sourceThreadId && !workspace.thread(sourceThreadId)) throw new Refusal('There is no such chat.')
    const kind = oneOf(payload, 'kind', PAGE_KINDS)
    const content = optionalText(payload, 'content')
    return space.create(
      { title: titleFrom(payload), kind, spaceId, parentPageId, sourceThreadId, content },
      ME,
    )
  }

  const requests: Area['requests'] = {
    'pages.spaces': () => ({ spaces: space.now.spaces }),
    'pages.list': payload => ({
      pages: shown(
        payload,
        space.now.pages.filter(({ app }) => !app).map(({ page }) => page),
      ),
    }),
    'pages.read': payload => readPage(asked(payload)),
    'pageTypes.read'(payload) {
      const { page, held } = asked(payload)
      if (held.data === undefined) throw new Refusal('This page has only text.', { code: 'NOT_FOUND' })
      return { page, kind: page.kind, data: held.data, dataRevision: page.revision }
    },
    'pages.mutate'(payload) {
      const requestId = text(payload, 'requestId')
      const before = space.now.done[requestId]
      if (before) return readPage(space.page(before))
      const changed = mutate(payload)
      space.put({ done: { ...space.now.done, [requestId]: changed.page.id } })
      return readPage(changed)
    },
    'pages.outputs': payload => ({ outputs: shown(payload, space.now.outputs) }),
    'pages.outputState'(payload) {
      const outputId = text(payload, 'outputId')
      if (text(payload, 'action') !== 'trash') throw new Refusal('"action" must be "trash".')
      if (!space.now.outputs.some(({ id }) => id === outputId))
        throw new Refusal('This file is no longer there.', { code: 'NOT_FOUND' })
      const trashed = { trashedAt: at() }
      space.put({
        outputs: space.now.outputs.map(each => (each.id === outputId ? { ...each, ...trashed } : each)),
      })
    },
    'pages.versions'(payload) {
      const before = numberOr(payload, 'beforeRevision', Number.POSITIVE_INFINITY)
      const versions = pageFrom(payload).versions.filter(({ page }) => page.revision < before)
      const wanted = versions.reverse().slice(0, numberOr(payload, 'limit', 50))
      return {
        versions: wanted.map(({ held, ...version }) =>
          payload.summaryOnly === true ? version : { ...version, content: held.content },
        ),
      }
    },
    'pages.comments': payload => ({ comments: pageFrom(payload).comments }),
    'pages.textComments': payload => ({ comments: pageFrom(payload).textComments }),
    'pages.textCommentMutate'(payload) {
      const { page } = pageFrom(payload)
      const id = text(payload, 'commentId')
      if (!/^[\w-]+$/.test(id)) throw new Refusal('"commentId" isn’t a valid id.')
      const isSaved = oneOf(payload, 'op', ['save', 'delete']) === 'save'
      const saved = isSaved ? [{ id, thread: text(payload, 'thread') }] : []
      space.replace(page.id, kept => ({
        ...kept,
        textComments: [...kept.textComments.filter(comment => comment.id !== id), ...saved],
      }))
    },
    'pages.drafts': payload => ({
      drafts: pageFrom(payload).drafts.filter(
        ({ status }) => payload.includeResolved === true || status === 'open',
      ),
    }),
    'pages.draftsMutate': payload => resolveDrafts(payload),
  }

  function resolveDrafts(payload: Fields) {
    const { page, held, drafts } = pageFrom(payload)
    if (text(payload, 'op') !== 'resolve') throw new Refusal('"op" must be "resolve".')
    const action = oneOf(payload, 'action', ['accept', 'discard'])
    const ids = list(payload, 'draftIds')
    const chosen = drafts.filter(({ id, status }) => status === 'open' && ids.includes(id))
    if (!action || chosen.length === 0 || chosen.length < ids.length)
      throw new Refusal('This suggestion is no longer open.', { code: 'NOT_FOUND' })
    if (payload.revision !== undefined && payload.revision !== page.revision) throw stale()
    if (action === 'accept') {
      const content = chosen.reduce((text, { ops }) => withOps(text, ops), held.content)
      space.change(page.id, { author: 'agent', operation: 'update', held: { content } })
    }
    const status: Draft['status'] = action === 'accept' ? 'accepted' : 'discarded'
    return {
      drafts: space.replace(page.id, kept => ({
        ...kept,
        drafts: kept.drafts.map(draft => (chosen.includes(draft) ? { ...draft, status } : draft)),
      })).drafts,
    }
  }

  return {
    requests,
    routes: [
      {
        at: 'POST /api/page-apps/list',
        answer: async question => ({
          body: {
            apps: shown(await question.json(), space.now.pages.flatMap(appOf)),
          },
        }),
      },
      { at: 'POST /api/page-apps/read', answer: question => readApp(space, question) },
    ],
  }
}

async function readApp(space: Space, question: HttpQuestion) {
  const asked = await question.json()
  const kept = space.now.pages.find(({ page, app }) => app && page.id === asked.appId)
  if (!kept) throw new Refusal('This app is no longer there.', { status: 404 })
  const { page, versions, app } = kept
  const revision = asked.revision ?? page.revision
  const version = versions.find(each => each.page.revision === revision)
  if (!version) throw new Refusal('There is no such version.', { status: 404 })
  const { capabilities } = app ?? {}
  return { body: { app: appOf(kept)[0], revision, html: version.held.content, capabilities } }
}

/** What the list of page apps says of it. */
function appOf({ page, app }: KeptPage) {
  if (!app) return []
  const { kind, pinned, parentPageId, rootPageId, ...own } = page
  return [{ ...own, favorite: pinned, description: app.description }]
}

function shown<Item extends { trashedAt: string | null }>(payload: Fields, items: readonly Item[]): Item[] {
  return items.filter(({ trashedAt }) => trashedAt === null || payload.includeTrashed === true)
}

function titleFrom(payload: Fields): string {
  const title = text(payload, 'title').trim()
  if (!title || title.length > LONGEST_TITLE) throw new Refusal('"title" must have 1 to 300 characters.')
  return title
}
