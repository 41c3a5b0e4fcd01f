// A plain desktop: it does all that phones may rely on, and has none of the other habits of this one. What works only with
// those would fail on people's computers. Its own habits:
// - It forgets the ids of commands, new tasks and pages. What comes again is done again: a message stands there twice.
// - Of a chat that it doesn't have it refuses to tell. Whoever follows one hears nothing, also once it is there.
// - Lists, and a chat that is asked for, are told as they were a second ago. Tasks that are followed are told a second late.
// - A chat that is followed is told whole again whenever its agent begins or rests.
// - What an agent asks comes without the name of its asking. That stands in the chat's own record, and an answer without it
//   is refused.
// - An edited message keeps its id (`threadCommands`), and the lines of new files aren't counted (`git`).
import { randomUUID } from 'node:crypto'
import { shellArea } from './areas/shell.ts'
import type { Clock } from './clock.ts'
import type { RequestAnswer, StreamAnswer, Subscriber } from './service/area.ts'
import { type Fields, fieldsOf, text } from './service/fields.ts'
import { Refusal } from './service/refusal.ts'
import { DISPATCH, type Service } from './service/service.ts'
import type { ShellChange, Thread, ThreadActivity } from './workspace/records.ts'
import type { KeptThread, Workspace } from './workspace/workspace.ts'

const LATE_MS = 1000
const ITSELF = { deviceId: 'desktop', origin: '' }

interface ToldThread {
  thread: Thread
  snapshotSequence: number
}

export function plainly(service: Service, workspace: Workspace, clock: Clock): Service {
  const requests = new Map<string, RequestAnswer>()
  const streams = new Map<string, StreamAnswer>()

  const listsNow = () => shellArea(workspace).requests!['orchestration.getShellSnapshot']!({}, ITSELF)
  let lists = listsNow()
  const followers = new Set<Subscriber>()
  const threads = new Map<string, ToldThread>()
  const followed = new WeakSet<KeptThread>()
  const follow = (id: string) => {
    const kept = workspace.thread(id)
    if (!kept || followed.has(kept)) return
    followed.add(kept)
    const tell = () => {
      const then = toldOf(kept)
      clock.after(LATE_MS, () => workspace.thread(id) === kept && threads.set(id, then))
    }
    kept.follow(tell)
    tell()
  }
  for (const { id } of workspace.allThreads()) {
    threads.set(id, toldOf(workspace.thread(id)!))
    follow(id)
  }
  workspace.follow((change: ShellChange) => {
    const then = listsNow()
    if (change.kind === 'thread-upserted') follow(change.thread.id)
    clock.after(LATE_MS, () => {
      lists = then
      if (change.kind === 'thread-removed') threads.delete(change.threadId)
      for (const follower of followers) follower.send(change)
    })
  })

  requests.set('orchestration.getShellSnapshot', () => lists)
  streams.set('orchestration.subscribeShell', (_, subscriber) => {
    subscriber.send({ kind: 'snapshot', snapshot: lists })
    followers.add(subscriber)
    return () => followers.delete(subscriber)
  })
  requests.set('orchestration.getThreadDetailSnapshot', payload => {
    const id = text(payload, 'threadId')
    const told = threads.get(id)
    if (!told) throw new Refusal(`There is no thread ${id}.`, { code: 'NOT_FOUND' })
    return withoutAsking(told)
  })
  streams.set('orchestration.subscribeThread', (payload, subscriber, caller) => {
    const kept = workspace.thread(text(payload, 'threadId'))
    if (!kept) return () => {}
    const send = (item: unknown) => subscriber.send(plainItem(item))
    const stops = [
      service.stream('orchestration.subscribeThread')!(payload, { ...subscriber, send }, caller),
      kept.follow(
        ({ type }) => type === 'thread.session-set' && send({ kind: 'snapshot', snapshot: toldOf(kept) }),
      ),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  })
  streams.set('automation.subscribe', (payload, subscriber, caller) => {
    const send = (item: unknown) => void clock.after(LATE_MS, () => subscriber.send(item))
    return service.stream('automation.subscribe')!(payload, { ...subscriber, send }, caller)
  })
  requests.set(DISPATCH, (command, caller) => {
    const message = fieldsOf(command.message)
    if (/\.respond$/.test(String(command.type)) && !command.lifecycleGeneration)
      throw new Refusal('This request is no longer open.', { code: 'NOT_PENDING' })
    const known = workspace.thread(String(command.threadId))?.now.messages ?? []
    const isKnown = known.some(({ id }) => id === message.messageId)
    return service.request(DISPATCH)!(
      {
        ...command,
        commandId: randomUUID(),
        ...(isKnown && { message: { ...message, messageId: randomUUID() } }),
      },
      caller,
    )
  })

  for (const tag of ['automation.create', 'pages.mutate'])
    requests.set(tag, (payload, caller) =>
      service.request(tag)!({ ...payload, requestId: randomUUID() }, caller),
    )

  return {
    ...service,
    stream: tag => streams.get(tag) ?? service.stream(tag),
    request: tag => requests.get(tag) ?? service.request(tag),
  }
}

const toldOf = ({ now: thread, sequence }: KeptThread): ToldThread => ({ thread, snapshotSequence: sequence })

function plainItem(item: unknown): unknown {
  const { snapshot, event, events } = item as { snapshot?: ToldThread; event?: Fields; events?: Fields[] }
  return {
    ...(item as object),
    ...(snapshot && { snapshot: withoutAsking(snapshot) }),
    ...(event && { event: plainEvent(event) }),
    ...(events && { events: events.map(plainEvent) }),
  }
}

const withoutAsking = ({ thread, ...rest }: ToldThread) => ({
  ...rest,
  thread: { ...thread, activities: thread.activities.map(plainActivity) },
})

function plainEvent(event: Fields): Fields {
  const { activity } = fieldsOf(event.payload)
  return activity ? { ...event, payload: { activity: plainActivity(activity as ThreadActivity) } } : event
}

function plainActivity(activity: ThreadActivity): ThreadActivity {
  const { lifecycleGeneration, ...payload } = activity.payload
  return lifecycleGeneration === undefined ? activity : { ...activity, payload }
}
