// The model, access and account of a chat, as its screens show and change them.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useOpenChat, useWorkspace } from '@/features/sessions/useWorkspace'
import { t } from '@/i18n'
import type { Project, SessionSummary } from '@/tarn/adapter/records'
import type { RuntimeMode } from '@/tarn/agentProviders'
import { tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import { useAboutChat } from '../aboutChat'
import { NO_PROJECT_ID } from '../chatPlace'
import { DEFAULT_ACCESS } from './accessModes'
import { type ComputerWord, choiceKey, choices } from './choiceStore'
import { type ModelPick, type NamedPick, useDefaultModel, useDefaultRuntimeMode } from './defaultModels'

export interface SessionChoiceValue {
  session: SessionSummary | undefined
  /** Nothing for an existing chat without a pick: it shows its own model. */
  chosen: NamedPick | undefined
  access: RuntimeMode
  accounts: ReadonlyMap<string, string>
  pickModel: (pick: ModelPick, name: string, options?: { providerAccountId?: string }) => void
  pickAccess: (mode: RuntimeMode) => void
  /** An existing chat keeps its account: the pick prepares the project's next new chat. */
  pickAccount: (pick: ModelPick, name: string, accountId: string) => void
}

/** Without a chat id the choice is that of the project's next new chat. */
export function useSessionChoice(project: Project | undefined, chatId?: string | null): SessionChoiceValue {
  const { computer } = useConnection()
  const { configureSession } = useWorkspace()
  const fingerprint = computer?.id
  const key = choiceKey(fingerprint, project?.id, chatId)
  const session = useOpenChat(chatId)
  const aboutChat = useAboutChat(chatId)
  const word = wordOf(session)
  const read = () => (chatId && session ? choices.readOver(key, chatId, word) : choices.read(key))
  const choice = useSyncExternalStore(choices.subscribe, read, read)
  const defaultModel = useDefaultModel()
  const defaultAccess = useDefaultRuntimeMode()

  const access = choice.access ?? (chatId ? session?.runtimeMode : defaultAccess) ?? DEFAULT_ACCESS

  const configure = (
    change: Parameters<typeof choices.offer>[2],
    fields: Parameters<typeof configureSession>[1],
  ) => {
    if (!chatId) {
      choices.keep(key, change)
      return
    }
    const titled = aboutChat()
    choices
      .offer(key, chatId, change, () => configureSession(chatId, fields), word)
      .catch(error => tell(t("Couldn't change this chat"), error, titled))
  }

  const pickModel = useStableCallback<SessionChoiceValue['pickModel']>((pick, name, options = {}) => {
    const account = options.providerAccountId === 'default' ? undefined : options.providerAccountId
    const { harness, model, modelSettings } = pick
    configure(
      {
        model: { pick, name },
        ...(account && { accounts: new Map(choice.accounts).set(harness, account) }),
      },
      { harness, model, modelSettings, ...(account && { providerAccountId: account }) },
    )
  })
  const pickAccess = useStableCallback((mode: RuntimeMode) => {
    configure({ access: mode }, { runtimeMode: mode })
  })
  const pickAccount = useStableCallback<SessionChoiceValue['pickAccount']>(
    ({ harness, model, modelSettings }, name, accountId) => {
      // Lists file chats without a project under one that holds them, where no new one begins.
      const newChat = choiceKey(fingerprint, project?.container ? NO_PROJECT_ID : project?.id)
      choices.keep(newChat, {
        model: { pick: { harness, model, modelSettings }, name },
        ...(chatId && { access }),
        accounts: new Map(choices.read(newChat).accounts).set(harness, accountId),
      })
    },
  )

  const chosen = choice.model ?? (chatId ? undefined : defaultModel)
  return useMemo(
    () => ({
      session,
      chosen,
      access,
      accounts: choice.accounts,
      pickModel,
      pickAccess,
      pickAccount,
    }),
    [session, chosen, access, choice.accounts, pickModel, pickAccess, pickAccount],
  )
}

function wordOf(session: SessionSummary | undefined): ComputerWord {
  if (!session) return {}
  const { harness, model, modelSettings, runtimeMode } = session
  return { model: JSON.stringify([harness, model, modelSettings]), access: runtimeMode }
}

/** The next new chat begins in another project, or in none, with all else that was chosen for it. */
export function moveNewChat(fingerprint: string | undefined, from: string, to: string): void {
  choices.move(choiceKey(fingerprint, from), choiceKey(fingerprint, to))
}

/** Waits until the computer knows the latest pick, so that a message is answered with it. */
export const flushSessionChoice = (chatId: string): Promise<void> => choices.flush(chatId)

/** Coming back to a chat later shows the computer's own values again. */
export function useForgetChoiceOnLeave(projectId: string | undefined, chatId: string | null): void {
  const key = choiceKey(useConnection().computer?.id, projectId, chatId)
  useEffect(() => () => choices.forget(key), [key])
}
