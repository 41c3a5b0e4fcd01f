// Sends single threads with all their messages, streams their changes, and searches all threads.
import type { ApiEndpoints } from '../service/endpoints.ts'
import { readNumberFieldOrDefault, readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace, ThreadStore } from '../workspace/desktopWorkspace.ts'
import type { Thread } from '../workspace/workspaceTypes.ts'

/**
 * Finds one thread's store in the workspace for requests and subscriptions, and pairs its thread
 * with the store's sequence number in a snapshot. Streamed events carry a sequence too, so a
 * client can order them against that snapshot. Search reads all threads instead and sorts the
 * newest update first before the limit cuts the list.
 */
export function threadEndpoints(workspace: DesktopWorkspace): ApiEndpoints {
  const snapshot = (threadStore: ThreadStore) => ({
    thread: threadStore.current,
    snapshotSequence: threadStore.sequence,
  })
  return {
    requests: {
      'orchestration.getThreadDetailSnapshot': payload => {
        const threadStore = workspace.findThreadStore(readTextField(payload, 'threadId'))
        return threadStore ? snapshot(threadStore) : null
      },
      'orchestration.searchThreads': payload => {
        const query = readTextField(payload, 'query').trim().toLowerCase()
        const limit = readNumberFieldOrDefault(payload, 'limit', 30)
        // `includes('')` is true for any text, so without this check a blank query would match all
        // threads.
        return { matches: query ? searchThreads(workspace.allThreads(), query).slice(0, limit) : [] }
      },
    },
    streams: {
      'orchestration.subscribeThread': (payload, subscriber) => {
        const id = readTextField(payload, 'threadId')
        const threadStore = workspace.findThreadStore(id)
        if (!threadStore) throw new RequestError(`There is no thread ${id}.`, { code: 'NOT_FOUND' })
        // The starting state is sent before subscribing, with nothing awaited in between, so later
        // events follow it.
        if (payload.batchReplay === true)
          for (const item of workspace.threadEventsForNewSubscriber(id)) subscriber.send(item)
        else subscriber.send({ kind: 'snapshot', snapshot: snapshot(threadStore) })
        return threadStore.subscribe((event, _, __, sequence) =>
          subscriber.send({ kind: 'event', event: { ...event, sequence } }),
        )
      },
    },
  }
}

function searchThreads(threads: Thread[], query: string) {
  return threads
    .flatMap(thread => {
      const texts = [thread.title, ...thread.messages.map(message => message.text)]
      const hits = texts.filter(each => each.toLowerCase().includes(query))
      if (!hits.length) return []
      // The title comes first in `texts`, so it supplies the excerpt only if no message matches. A
      // message that contains the query three times counts once.
      return [{ thread, excerpt: createExcerpt(hits.at(-1)!, query), matchCount: hits.length }]
    })
    .sort((one, other) => other.thread.updatedAt.localeCompare(one.thread.updatedAt))
    .map(({ thread, excerpt, matchCount }) => ({ threadId: thread.id, excerpt, matchCount }))
}

function createExcerpt(text: string, query: string): string {
  const at = text.toLowerCase().indexOf(query)
  const start = Math.max(0, at - 60)
  // A 5-letter query at index 100 gives the range 40 to 165. `slice` accepts an end beyond the
  // text, and then no closing ellipsis is added.
  const end = at + query.length + 60
  const cut = text.slice(start, end).replace(/\s+/g, ' ').trim()
  return `${start > 0 ? '…' : ''}${cut}${end < text.length ? '…' : ''}`
}
