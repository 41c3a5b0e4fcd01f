// The app asks its questions one at a time, oldest first. Nothing here is drawn; the confirm sheet shows
// whatever dialog is active.

import { useSyncExternalStore } from 'react'
import { t, tMaybe } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { plainFailure, rawFailure } from '@/i18n/failures/plainFailure'
import { saidFailure } from '@/i18n/failures/saidFailure'
import { isNetworkFailure } from '@/i18n/failures/signs'
import { createListeners } from '../listeners'

export type DialogTone = 'primary' | 'destructive' | 'cancel' | 'default'

export interface DialogAction {
  label: string
  tone: DialogTone
  /** Runs after the dialog has left the queue. */
  onPress: () => void
}

export interface Dialog {
  id: number
  title: string
  message?: string
  actions: readonly DialogAction[]
  /** Runs when the dialog is closed without choosing an action. */
  onDismiss: () => void
  question?: Question
}

const isQuestion = ({ actions }: Dialog) => actions.some(({ tone }) => tone === 'cancel')

/** The app tells something, or somebody elsewhere asks: the user hasn't opened it. */
export const cameByItself = (dialog: Dialog): boolean => dialog.question?.unasked || !isQuestion(dialog)

let queue: readonly Dialog[] = []
let nextId = 1
const listeners = createListeners()

function change(next: readonly Dialog[]): void {
  queue = next
  listeners.notify()
}

export function getActiveDialog(): Dialog | null {
  return queue[0] ?? null
}

export function useActiveDialog(): Dialog | null {
  return useSyncExternalStore(listeners.subscribe, getActiveDialog, getActiveDialog)
}

/** Whether something that came by itself waits for its reader. */
export const isToRead = (): boolean => queue.some(cameByItself)

export const untilDialogsChange = (): Promise<void> =>
  new Promise(resolve => {
    const stop = listeners.subscribe(() => {
      stop()
      resolve()
    })
  })

export function presentDialog(dialog: Omit<Dialog, 'id'>): void {
  change([...queue, { ...dialog, id: nextId++ }])
}

// A dialog leaves before its handler runs: the handler may fail, or ask the next question.
function leave(id: number | undefined, run: (dialog: Dialog) => void): void {
  const active = getActiveDialog()
  if (!active || (id !== undefined && active.id !== id)) return
  change(queue.slice(1))
  run(active)
}

export function resolveDialogAction(id: number, action: DialogAction): void {
  leave(id, () => action.onPress())
}

export function dismissActiveDialog(id?: number): void {
  leave(id, dialog => dialog.onDismiss())
}

/** For a page that gives way: questions are about what stood there. What only tells something stays. */
export function leaveQuestions(areLeft: (dialog: Dialog) => boolean = isQuestion): void {
  const asked = queue.filter(areLeft)
  change(queue.filter(dialog => !asked.includes(dialog)))
  for (const dialog of asked) dialog.onDismiss()
}

/** For a question that is about nothing any more: it goes as if the user had said yes. False where nobody was asked. */
export function agreeTo(question: Question): boolean {
  const asked = queue.find(dialog => dialog.question === question)
  if (!asked) return false
  change(queue.filter(dialog => dialog !== asked))
  asked.actions.at(-1)?.onPress()
  return true
}

const nothing = () => {}

export interface Question {
  title: string
  message?: string
  /** The caption of the confirming button. */
  confirm: string
  destructive?: boolean
  /** Nobody here asked for it, as when a link on another site does: it takes longer before it can be answered. */
  unasked?: boolean
}

/** True when the user confirms, false for everything else. */
export function ask(question: Question): Promise<boolean> {
  const { title, message, confirm, destructive } = question
  // A second quick press comes before the question is drawn over its button.
  if (destructive && queue.some(dialog => dialog.title === title && dialog.message === message)) {
    return Promise.resolve(false)
  }
  return new Promise(resolve => {
    const no = () => resolve(false)
    presentDialog({
      title,
      message,
      actions: [
        { label: t('Cancel'), tone: 'cancel', onPress: no },
        { label: confirm, tone: destructive ? 'destructive' : 'primary', onPress: () => resolve(true) },
      ],
      onDismiss: no,
      question,
    })
  })
}

const okay = (): DialogAction => ({ label: t('OK'), tone: 'primary', onPress: nothing })

/** What may be done already isn't said to have failed: for dialogs that are handed the words of a failure. */
export const titleAfter = (failure: unknown, title: string): string =>
  failure instanceof OwnFailure && failure.title ? t(failure.title) : title

/** What the computer quotes, as the words of a hook that refused a commit, is told whole. */
const wordsOf = (failure: Error): string =>
  failure instanceof OwnFailure && !failure.isOwn ? failure.message : saidFailure(failure)

/** Says in a title what the dialog is about. */
export type Titled = (title: string) => string

const asItIs: Titled = title => title

export function tell(title: string, message?: unknown, titled = asItIs): void {
  const words = message instanceof Error ? wordsOf(message) : (message ?? undefined)
  presentNotice({
    title: titled(titleAfter(message, title)),
    ...(words !== undefined && { message: String(words) }),
    actions: [okay()],
  })
}

/** What was sent or ticked in a tunnel comes back for the same reason. */
function presentNotice(notice: Pick<Dialog, 'title' | 'message' | 'actions'>): void {
  const { title, message } = notice
  if (!queue.some(each => each.title === title && each.message === message))
    presentDialog({ ...notice, onDismiss: nothing })
}

export interface Choice {
  label: string
  destructive?: boolean
  onPress: () => void
}

export function chooseAction(menu: { title: string; message?: string; actions: readonly Choice[] }): void {
  presentDialog({
    title: menu.title,
    message: menu.message,
    actions: [
      ...menu.actions.map(({ label, destructive, onPress }): DialogAction => {
        return { label, tone: destructive ? 'destructive' : 'default', onPress }
      }),
      { label: t('Cancel'), tone: 'cancel', onPress: nothing },
    ],
    onDismiss: nothing,
  })
}

/** Tells of a failure in one plain sentence, with the raw words behind "Details". */
export function reportFailure(title: string, failure: unknown, titled = asItIs): void {
  const message = plainFailure(failure)
  const raw = tMaybe(rawFailure(failure))
  const details: DialogAction = {
    label: t('Details'),
    tone: 'default',
    onPress: () => tell(t('Details'), raw),
  }
  presentNotice({
    title: titled(titleAfter(failure, title)),
    message,
    // What is said above already is no detail.
    actions: raw && raw !== message && !isNetworkFailure(raw) ? [details, okay()] : [okay()],
  })
}
