// One thread in full: its record, its events as they happen, and a search through all of them.
import type { Area } from '../service/area.ts'
import { numberOr, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { Thread } from '../workspace/records.ts'
import type { KeptThread, Workspace } from '../workspace/workspace.ts'

export function threadsArea(workspace: Workspace): Area {
  const snapshot = (kept: KeptThread) => ({ thread: kept.now, snapshotSequence: kept.sequence })
  return {
    requests: {
      'orchestration.getThreadDetailSnapshot': payload => {
        const kept = workspace.thread(text(payload, 'threadId'))
        return kept ? snapshot(kept) : null
      },
      'orchestration.searchThreads': payload => {
        const words = text(payload, 'query').trim().toLowerCase()
        const limit = numberOr(payload, 'limit', 30)
        return { matches: words ? search(workspace.allThreads(), words).slice(0, limit) : [] }
      },
    },
    streams: {
      'orchestration.subscribeThread': (payload, subscriber) => {
        const id = text(payload, 'threadId')
        const kept = workspace.thread(id)
        if (!kept) throw new Refusal(`There is no thread ${id}.`, { code: 'NOT_FOUND' })
        if (payload.batchReplay === true) for (const item of workspace.replay(id)) subscriber.send(item)
        else subscriber.send({ kind: 'snapshot', snapshot: snapshot(kept) })
        return kept.follow((event, _, __, sequence) =>
          subscriber.send({ kind: 'event', event: { ...event, sequence } }),
        )
      },
    },
  }
}

function search(threads: Thread[], words: string) {
  return threads
    .flatMap(thread => {
      const texts = [thread.title, ...thread.messages.map(message => message.text)]
      const hits = texts.filter(each => each.toLowerCase().includes(words))
      if (!hits.length) return []
      return [{ thread, excerpt: excerpt(hits.at(-1)!, words), matchCount: hits.length }]
    })
    .sort((one, other) => other.thread.updatedAt.localeCompare(one.thread.updatedAt))
    .map(({ thread, excerpt, matchCount }) => ({ threadId: thread.id, excerpt, matchCount }))
}

function excerpt(whole: string, words: string): string {
  const at = whole.toLowerCase().indexOf(words)
  const start = Math.max(0, at - 60)
  const end = at + words.length + 60
  const cut = whole.slice(start, end).replace(/\s+/g, ' ').trim()
  return `${start > 0 ? '…' : ''}${cut}${end < whole.length ? '…' : ''}`
}
