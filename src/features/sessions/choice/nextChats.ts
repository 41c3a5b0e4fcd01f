// What the next new chat of a place runs with where that isn't what every new chat starts with: chosen on its home,
// prepared by another chat, or back with the words of a chat that never began. It lies beside the words on the home.
import { useMemo, useSyncExternalStore } from 'react'
import type { Project } from '@/tarn/adapter/records'
import { type RuntimeMode, runtimeModeOf, tarnRuntimeMode } from '@/tarn/agentProviders'
import { rechosen, type StartChoice, startChoice } from '@/tarn/models/startChoice'
import type { Drafts } from '@/tarn/outgoing/drafts'
import { entries, readJson, type Shape, text } from '@/tarn/shapes/shapes'
import { outgoing, useDraftKey } from '../outgoing'
import { type DefaultModels, type NamedPick, useDefaultModels } from './defaultModels'

export interface NextChat {
  readonly model?: NamedPick
  readonly access?: RuntimeMode
  /** Which one pays, by agent. */
  readonly accounts: ReadonlyMap<string, string>
}

const choices = entries(startChoice)
const accounts = entries(entries(text))

/** Chats without a project share one place. */
export const placeOf = (project?: Pick<Project, 'id' | 'container'>): string =>
  project && !project.container ? project.id : ''

const byPlace = <Value>(shape: Shape<Readonly<Record<string, Value>>>, kept: string) =>
  new Map(Object.entries(readJson(shape, kept, 'next chats') ?? {}))

/** What new chats start with counts again once that was chosen anew. */
export function nextChatOf(
  place: string,
  kept: { next: string; accounts: string },
  defaults: Pick<DefaultModels, 'modelAt' | 'accessAt'>,
): NextChat {
  const choice = byPlace(choices, kept.next).get(place) ?? {}
  const { harness, model, modelName, modelSettings = {}, providerAccountId, runtimeMode } = choice
  const { modelAt = 0, accessAt = 0 } = choice
  const named = harness && model && { pick: { harness, model, modelSettings }, name: modelName ?? model }
  const own = Object.entries(byPlace(accounts, kept.accounts).get(place) ?? {})
  return {
    ...(named && modelAt >= (defaults.modelAt ?? 0) && { model: named }),
    ...(runtimeMode &&
      accessAt >= (defaults.accessAt ?? 0) && { access: runtimeModeOf(tarnRuntimeMode(runtimeMode)) }),
    accounts: new Map(harness && providerAccountId ? [...own, [harness, providerAccountId]] : own),
  }
}

export class NextChats {
  private readonly drafts: Drafts
  private readonly key: string

  constructor(drafts: Drafts, key: string) {
    this.drafts = drafts
    this.key = key
  }

  readonly next = () => this.drafts.readMeaning(this.key, '.next')
  readonly accounts = () => this.drafts.readMeaning(this.key, '.accounts')

  choose(place: string, change: StartChoice, now = Date.now()): void {
    this.change('.next', choices, all => all.set(place, rechosen(all.get(place) ?? {}, change, now)))
  }

  /** For all new chats there. */
  chooseAccount(place: string, harness: string, account: string): void {
    this.change('.accounts', accounts, all => all.set(place, { ...all.get(place), [harness]: account }))
  }

  /** The first message of its next chat is on its way. */
  spend(place: string): void {
    this.change('.next', choices, all => all.delete(place))
  }

  /** The same chat will begin in another place: what was chosen for it holds there. Each place keeps its own accounts. */
  move(from: string, to: string): void {
    if (from === to) return
    this.change('.next', choices, all => {
      const chosen = all.get(from)
      if (chosen !== undefined && all.delete(from)) all.set(to, chosen)
    })
  }

  private change<Value>(
    kind: '.next' | '.accounts',
    shape: Shape<Readonly<Record<string, Value>>>,
    work: (all: Map<string, Value>) => unknown,
  ): void {
    const all = byPlace(shape, this.drafts.readMeaning(this.key, kind))
    work(all)
    const kept = all.size > 0 ? JSON.stringify(Object.fromEntries(all)) : ''
    this.drafts.writeMeaning(this.key, kept, kind)
  }
}

export function useNextChats(): NextChats {
  const key = useDraftKey()
  return useMemo(() => new NextChats(outgoing.drafts, key), [key])
}

export function useNextChat(place: string): NextChat {
  const chats = useNextChats()
  const { defaults } = useDefaultModels()
  const next = useSyncExternalStore(outgoing.drafts.subscribe, chats.next, chats.next)
  const accounts = useSyncExternalStore(outgoing.drafts.subscribe, chats.accounts, chats.accounts)
  return useMemo(() => nextChatOf(place, { next, accounts }, defaults), [place, next, accounts, defaults])
}
