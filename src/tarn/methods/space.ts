// The space of the computer: pages, what agents made in chats, versions, comments and drafts. Nothing is edited on the
// phone: each change is one request, and the computer makes it.
import { t } from '@/i18n'
import { expectAsSeen, expectNothingNew, JUST_BEFORE } from '../adapter/asSeen'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { inTime } from '../clock'
import { fileText } from '../files/shapes'
import { type AskOptions, done, doneIf } from '../link/ask'
import { TarnRpcError } from '../link/failures'
import { computerOrigin, credentialHeaders } from '../media/computerAddresses'
import { flag, list, or, read, record, type Shape, type Shaped } from '../shapes/shapes'
import { annotationThread } from '../space/annotations'
import {
  type PageRead,
  pageApp,
  pageAppRead,
  pageComment,
  pageDraft,
  pageRead,
  pageSpace,
  pageTextComment,
  pageTypeRead,
  pageVersion,
  type SpacePage,
  spaceOutput,
  spacePage,
} from '../space/records'
import { holds } from '../structuralEqual'
import { timeOf } from '../tools/payload'

/** Page apps don't come over the link, which would give up by itself. */
const APP_LIMIT_MS = 30_000

/** The whole space; the phone knows no other. */
const everywhere = { scopeSpaceId: null }

/**
 * Shared by the changes to a page that exists. pageThat tells them from a creation by the presence
 * of `pageId`, so the 'create' form must not get a field of that name.
 */
interface Revised {
  pageId: string
  /** As the user saw it last: the computer refuses to change a page that has moved on. */
  expectedRevision: number
}

/**
 * `requestId` and `askedAt` concern the sending, so 'pages.mutate' splits them off. The rest is
 * the change itself, which goes through mutation for the request and is kept as given for the
 * check afterwards.
 */
export type PageMutation = { requestId?: string; askedAt?: number } & (
  | {
      /**
       * Only the title is required. mutation fills in the kind and both ids, while an absent
       * `sourceThreadId` or `content` is dropped by asked.
       */
      op: 'create'
      title: string
      kind?: string
      spaceId?: string | null
      parentPageId?: string | null
      sourceThreadId?: string
      content?: string
    }
  | (Revised & { op: 'rename'; title: string })
  | (Revised & { op: 'update'; title?: string; content?: string })
  | (Revised & { op: 'pin'; pinned: boolean })
  | (Revised & { op: 'trash' | 'restore' })
)

/**
 * Reads are a single `ask` with a shape for the answer. Changes go through `set`, `make` or
 * `replace`. Where a callback is passed along, it asks the computer for its present state, to tell
 * whether the change is already in place.
 */
export const spaceModule = {
  methods: {
    'pages.spaces': (computer: Computer, _: Record<never, never>) =>
      computer.ask('pages.spaces', everywhere, record({ spaces: or(list(pageSpace), []) })),

    'pages.list': (computer: Computer, { includeTrashed }: { includeTrashed?: boolean }) =>
      computer.ask('pages.list', asked({ includeTrashed }), pageList),

    'pages.read': (computer: Computer, { pageId, revision }: { pageId: string; revision?: number }) =>
      computer.ask('pages.read', asked({ pageId, revision }), pageRead),

    'pageTypes.read': (computer: Computer, { pageId, revision }: { pageId: string; revision?: number }) =>
      computer.ask('pageTypes.read', asked({ pageId, revision }), pageTypeRead),

    'pages.outputs': (computer: Computer, { includeTrashed }: { includeTrashed?: boolean }) =>
      computer.ask('pages.outputs', asked({ includeTrashed }), outputList),

    'pages.outputState': (computer: Computer, { outputId, action }: { outputId: string; action: 'trash' }) =>
      computer.set('pages.outputState', asked({ outputId, action }), done, async () => {
        // The trashed output is recognized by its absence, so this must ask without
        // `includeTrashed`. An output that is missing for another reason counts as done too.
        const { outputs } = await computer.ask('pages.outputs', asked({}), outputList)
        return doneIf(!outputs.some(({ id }) => id === outputId))
      }),

    /** The newest first. */
    'pages.versions': (
      computer: Computer,
      { pageId, limit, beforeRevision }: { pageId: string; limit?: number; beforeRevision?: number },
    ) =>
      computer.ask(
        'pages.versions',
        asked({ pageId, summaryOnly: true, limit, beforeRevision }),
        record({ versions: or(list(pageVersion), []) }),
      ),

    'pages.comments': (computer: Computer, { pageId }: { pageId: string }) =>
      computer.ask('pages.comments', asked({ pageId }), record({ comments: or(list(pageComment), []) })),

    'pages.textComments': (computer: Computer, { pageId }: { pageId: string }) =>
      computer.ask('pages.textComments', asked({ pageId }), notes),

    /** The same command id saves the same note. One is deleted with the answers that were `seen`. */
    async 'pages.textCommentMutate'(computer: Computer, change: TextCommentChange, commandId: string) {
      if (change.op === 'save') {
        const now = computer.phone.clock.now()
        return computer.make('pages.textCommentMutate', asked(textComment(change, commandId, now)), done)
      }
      // `seen` serves only the comparison on the phone. It has to come off here, because asked
      // would send it along.
      const { seen, ...question } = change
      // Asks anew at each call, since both callbacks below need the thread as it is at that
      // moment. The result is undefined if the note is no longer listed.
      const threadNow = async (options: AskOptions) => {
        const { comments } = await computer.ask(
          'pages.textComments',
          asked({ pageId: change.pageId }),
          notes,
          options,
        )
        return comments.find(({ id }) => id === change.commentId)?.thread
      }
      // The two callbacks read the same thread for different ends: the first takes a missing note
      // as proof of the deletion, the second holds the present thread against the one the user
      // saw.
      return computer.replace(
        'pages.textCommentMutate',
        asked(question),
        done,
        async now => doneIf((await threadNow(now)) === undefined),
        async now => expectNothingNew(seen, await threadNow(now)),
      )
    },

    'pages.drafts': (
      computer: Computer,
      { pageId, includeResolved }: { pageId: string; includeResolved?: boolean },
    ) => computer.ask('pages.drafts', asked({ pageId, includeResolved }), drafts),

    async 'pages.draftsMutate'(
      computer: Computer,
      {
        draftIds,
        seen,
        ...decision
      }: {
        pageId: string
        draftIds: readonly string[]
        action: 'accept' | 'discard'
        revision?: number
        /** The one that is accepted. */
        seen?: Shaped<typeof drafts>['drafts'][number]
      },
    ) {
      // Only an acceptance is compared with what the user saw. Discarding, or accepting without
      // `seen`, goes straight to the request.
      if (seen && decision.action === 'accept') {
        const open = await computer.ask(
          'pages.drafts',
          asked({ pageId: decision.pageId }),
          drafts,
          JUST_BEFORE,
        )
        // A draft that is no longer in the answer arrives here as undefined.
        expectAsSeen(
          seen,
          open.drafts.find(({ id }) => id === seen.id),
        )
      }
      // `seen` was taken out of `decision` above, so it isn't sent.
      const question = asked({ op: 'resolve', ...decision, draftIds: [...draftIds] })
      // Resolved drafts are included because this list takes the place of the mutation's own
      // answer and has the same shape. Null means that the change isn't complete: with drafts a
      // and b, where a is accepted and b still 'open', the result is null. Once neither is open,
      // it is the list. An id that isn't listed counts as not open.
      const look = async (options: AskOptions) => {
        const all = asked({ pageId: decision.pageId, includeResolved: true })
        const now = await computer.ask('pages.drafts', all, drafts, options)
        const isOpen = now.drafts.some(({ id, status }) => status === 'open' && draftIds.includes(id))
        return isOpen ? null : now
      }
      return computer.set('pages.draftsMutate', question, drafts, look)
    },

    async 'pages.mutate'(computer: Computer, { requestId, askedAt, ...change }: PageMutation) {
      // `||` rather than `??`, so that an id of nothing but spaces, which trims to '', is replaced
      // by a new one as well.
      const question = { ...mutation(change), requestId: requestId?.trim() || computer.phone.newId() }
      // Passes the change as the caller gave it, because pageThat applies mutation itself.
      const look = (since: number, options: AskOptions) => pageThat(computer, change, since, options)
      const answer = await computer.make('pages.mutate', asked(question), pageRead, { look, askedAt })
      // Remembered only after an answer, so that a later creation with the same title can't take
      // this page for its own. A failed request adds nothing.
      if (change.op === 'create') made.add(answer.page.id)
      return answer
    },

    /** A file of a library that isn't the user's own, as that of a hub. */
    'space.libraryText': (computer: Computer, { root, path }: { root: string; path: string }) =>
      computer.ask(
        'projects.readFile',
        { cwd: root, relativePath: path },
        record({ contents: or(fileText, ''), truncated: or(flag, false) }),
      ),

    'pageApps.list': async (computer: Computer, { includeTrashed = false }: { includeTrashed?: boolean }) =>
      posted(computer, 'list', { includeTrashed }, record({ apps: or(list(pageApp), []) })),

    'pageApps.read': (computer: Computer, { appId, revision }: { appId: string; revision?: number }) =>
      posted(computer, 'read', { appId, revision }, pageAppRead),
  },
} satisfies FeatureModule

/**
 * These constants are set after `spaceModule` is built. That works because the methods use them
 * only when called; naming one directly in the object, outside a function, would throw while the
 * module loads.
 */
const pageList = record({ pages: or(list(spacePage), []) })
const outputList = record({ outputs: or(list(spaceOutput), []) })
const notes = record({ comments: or(list(pageTextComment), []) })
const drafts = record({ drafts: or(list(pageDraft), []) })

/** Without the fields that weren't given: the computer refuses some that are empty. */
function asked(question: object): object {
  // Only undefined is dropped; null, false, 0 and '' are sent. With pageId 'p' and no revision the
  // result is { scopeSpaceId: null, pageId: 'p' }. The scope is spread first, so a question with a
  // `scopeSpaceId` of its own would override it.
  return {
    ...everywhere,
    ...Object.fromEntries(Object.entries(question).filter(([, value]) => value !== undefined)),
  }
}

/**
 * `quote` and `note` aren't sent as fields of their own: textComment puts them into the thread.
 */
interface NewNote {
  op: 'save'
  pageId: string
  quote: string
  note: string
}

type TextCommentChange =
  | NewNote
  /** `seen`: its thread, with the answers. */
  | { op: 'delete'; pageId: string; commentId: string; seen: string }

function textComment({ op, pageId, quote, note }: NewNote, commandId: string, now: number): object {
  // Must depend on the command id alone, or a repeated command would save a second note.
  // Everything but ASCII letters, digits, underscores and hyphens is removed: 'note:12/a' becomes
  // 'note12a'. The thread is built with the unstripped id.
  const commentId = commandId.replace(/[^\w-]/g, '')
  return { op, pageId, commentId, thread: annotationThread(quote, note, commandId, now) }
}

/**
 * Used for the request and again by pageThat, so the title sought is trimmed just like the title
 * sent: ' Plan ' is 'Plan' in both.
 */
function mutation(change: PageMutation): object {
  if (change.op === 'create') {
    // The defaults replace only undefined, so an explicit null or '' stays.
    const { kind = 'page', spaceId = null, parentPageId = null } = change
    return { ...change, title: change.title.trim(), kind, spaceId, parentPageId }
  }
  // The computer is sent an 'update' for a rename. The page id and the expected revision stay in
  // it.
  if (change.op === 'rename') return { ...change, op: 'update', title: change.title.trim() }
  return change.op === 'update' ? { ...change, title: change.title?.trim() } : change
}

/** The pages that the phone was told are made. Whoever asks for another one like them means none of these. */
const made = new Set<string>()

/** The page once it is as wished. A new one is known by its title, and by what stands in it. */
async function pageThat(
  computer: Computer,
  change: PageMutation,
  since: number,
  options: AskOptions,
): Promise<PageRead | null> {
  // With the trashed ones, because a page that was to be trashed is found only there.
  const { pages } = await computer.ask('pages.list', asked({ includeTrashed: true }), pageList, options)
  // A known page is matched by id alone. A new one must be created strictly later than `since`:
  // with 1000, a page from 1000 is passed over and one from 1001 counts, unless it is in `made`.
  const isMeant = ({ id, createdAt }: SpacePage) =>
    'pageId' in change ? id === change.pageId : timeOf(createdAt) > since && !made.has(id)
  const isAsWished = ({ title, pinned, trashedAt }: SpacePage) =>
    holds({ title, pinned }, mutation(change)) && (trashedAt !== null) === (change.op === 'trash')
  // The list narrows the choice first, since each page left costs a request of its own. They are
  // read one after another, and the first match ends the search.
  for (const { id: pageId } of pages.filter(each => isMeant(each) && isAsWished(each))) {
    const read = await computer.ask('pages.read', asked({ pageId }), pageRead, options)
    if (holds({ content: read.content }, change)) return read
  }
  return null
}

async function posted<Answer>(
  { phone, credentials }: Computer,
  word: 'list' | 'read',
  question: Record<string, unknown>,
  shape: Shape<Answer>,
): Promise<Answer> {
  // A function, so that the error is created and its text translated only when needed, for the
  // time limit as well as for a missing answer.
  const failure = () => new TarnRpcError(t("Couldn't load the apps in your space."))
  const place = `/api/page-apps/${word}`
  // A refusal, a lost connection and a body that isn't JSON all become null here. The catch
  // belongs before the time limit is applied, so that it can't swallow the error for running out
  // of time.
  const asking = phone
    .fetch(computerOrigin(credentials) + place, {
      method: 'POST',
      headers: { ...credentialHeaders(credentials), 'content-type': 'application/json' },
      body: JSON.stringify(asked(question)),
    })
    .then(reply => (reply.ok ? reply.json() : null))
    .catch(() => null)
  const given = await inTime(phone.clock, APP_LIMIT_MS, asking, failure)
  // A refusal or a lost link is no odd answer.
  const answer = given === null ? null : read(shape, given, place)
  if (answer === null) throw failure()
  return answer
}
