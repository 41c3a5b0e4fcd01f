// The model, access and account of a chat, or of the next new one, as its screens show and change them.
import { useMemo, useSyncExternalStore } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { type SessionChanges, useWorkspace } from '@/features/sessions/useWorkspace'
import { t } from '@/i18n'
import type { Project } from '@/tarn/adapter/records'
import type { RuntimeMode } from '@/tarn/agentProviders'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import { useAboutChat } from '../aboutChat'
import { NO_PROJECT_ID } from '../chatPlace'
import { outgoing, useStartingMessage } from '../outgoing'
import { accessSafetyPrompt, DEFAULT_ACCESS } from './accessModes'
import { type ModelPick, type NamedPick, useDefaultModel, useDefaultRuntimeMode } from './defaultModels'
import { nextChatKey, nextChats } from './nextChats'
import { useRunsWith } from './useRunsWith'

export interface SessionChoiceValue {
  /** Absent while nobody has told it. */
  chosen: NamedPick | undefined
  /** The same: what an agent may do is never guessed. */
  access: RuntimeMode | undefined
  plansFirst: boolean | undefined
  accounts: ReadonlyMap<string, string>
  pickModel: (pick: ModelPick, name: string, options?: { providerAccountId?: string }) => void
  /** False when the user shrank back from full access. */
  pickAccess: (mode: RuntimeMode) => Promise<boolean>
  /** Of a chat that is there; a new one has it with its words. */
  pickPlan: (plansFirst: boolean) => void
  /** An existing chat keeps its account: the pick prepares the project's next new chat. */
  pickAccount: (pick: ModelPick, name: string, accountId: string) => void
  /** The first message of the next new chat is on its way, and has taken along what another chat had prepared. */
  spend: () => void
}

/** Without a chat id the choice is that of the project's next new chat. */
export function useSessionChoice(project: Project | undefined, chatId?: string | null): SessionChoiceValue {
  const { computer, deviceKey } = useConnection()
  const { configureSession } = useWorkspace()
  const key = nextChatKey(computer?.id, project?.id)
  const known = useRunsWith(chatId)
  const starting = useStartingMessage(chatId ?? '')
  const aboutChat = useAboutChat(chatId)
  const read = () => nextChats.read(key)
  const next = useSyncExternalStore(nextChats.subscribe, read, read)
  const defaultModel = useDefaultModel()
  const defaultAccess = useDefaultRuntimeMode()
  const access = chatId ? known.runtimeMode : (next.access ?? defaultAccess ?? DEFAULT_ACCESS)

  const configure = (id: string, changes: SessionChanges) => {
    if (starting) outgoing.starts.change(starting.id, { ...changes })
    const isWaiting = starting?.state === 'waiting' || starting?.state === 'uploading'
    // What leaves now may have been made before this: the computer hears of it once the chat is there.
    if (isWaiting && !known.isTold) return
    const titled = aboutChat()
    configureSession(id, changes).catch(failure => {
      if (!starting || known.isTold) tell(t("Couldn't change this chat"), failure, titled)
    })
  }

  const pickModel = useStableCallback<SessionChoiceValue['pickModel']>((pick, name, options = {}) => {
    const account = options.providerAccountId === 'default' ? undefined : options.providerAccountId
    const { harness, model, modelSettings } = pick
    if (chatId) {
      configure(chatId, { harness, model, modelSettings, ...(account && { providerAccountId: account }) })
      return
    }
    const accounts = account ? new Map(next.accounts).set(harness, account) : next.accounts
    nextChats.choose(deviceKey, key, { model: { pick, name }, accounts })
  })
  const pickAccess = useStableCallback(async (mode: RuntimeMode) => {
    const question = mode === access ? null : accessSafetyPrompt(mode)
    if (question && !(await ask(question))) return false
    if (chatId) configure(chatId, { runtimeMode: mode })
    else nextChats.choose(deviceKey, key, { access: mode })
    return true
  })
  const pickPlan = useStableCallback((plansFirst: boolean) => {
    if (chatId) configure(chatId, { interactionMode: plansFirst ? 'plan' : 'default' })
  })
  const pickAccount = useStableCallback<SessionChoiceValue['pickAccount']>((pick, name, accountId) => {
    const { harness, model, modelSettings } = pick
    const prepared = { model: { pick: { harness, model, modelSettings }, name } }
    if (!chatId) {
      const accounts = new Map(next.accounts).set(harness, accountId)
      const ownAccounts = new Map(next.ownAccounts).set(harness, accountId)
      nextChats.choose(deviceKey, key, { ...prepared, accounts, ownAccounts })
      return
    }
    // Lists file chats without a project under one that holds them, where no new one begins.
    const where = nextChatKey(computer?.id, project?.container ? NO_PROJECT_ID : project?.id)
    nextChats.choose(deviceKey, where, {
      ...prepared,
      access: access ?? DEFAULT_ACCESS,
      accounts: new Map([[harness, accountId]]),
      isPrepared: true,
    })
  })
  const spend = useStableCallback(() => nextChats.spend(key))

  const { harness, model, modelName = model ?? '', modelSettings, providerAccountId, plansFirst } = known
  const own = useMemo((): NamedPick | undefined => {
    if (harness === undefined || model === undefined) return undefined
    return { pick: { harness, model, modelSettings: modelSettings ?? {} }, name: modelName }
  }, [harness, model, modelName, modelSettings])
  const chosen = chatId ? own : (next.model ?? defaultModel)
  const accounts = useMemo(
    () => (chatId ? accountsOf(harness, providerAccountId) : next.accounts),
    [chatId, harness, providerAccountId, next.accounts],
  )
  return useMemo(
    () => ({
      chosen,
      access,
      plansFirst,
      accounts,
      pickModel,
      pickAccess,
      pickPlan,
      pickAccount,
      spend,
    }),
    [chosen, access, plansFirst, accounts, pickModel, pickAccess, pickPlan, pickAccount, spend],
  )
}

const NO_ACCOUNTS: ReadonlyMap<string, string> = new Map()
const accountsOf = (harness?: string, accountId?: string) =>
  harness && accountId ? new Map([[harness, accountId]]) : NO_ACCOUNTS

/** The next new chat begins in another project, or in none, with all else that was chosen for it. */
export function moveNewChat(fingerprint: string | undefined, from: string, to: string): void {
  nextChats.move(nextChatKey(fingerprint, from), nextChatKey(fingerprint, to))
}
