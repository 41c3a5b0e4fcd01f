// The way of a message out of the composer: it waits for its files, is decided on, leaves the field, and is handed
// over exactly once. All of it happens in the chat in which send was pressed.
import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { mentioned } from '@/i18n/names'
import { onlyVisible } from '@/i18n/visibleText'
import { hasMouse } from '@/platform/mouse'
import type { ChatApp } from '@/tarn/appChatReference'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { letGoOf } from '@/tarn/outgoing/keptFiles'
import { MessageRefused } from '@/tarn/outgoing/outbox'
import { decideSend, holdReason, type SendDecision, type SendFacts } from '@/tarn/outgoing/sendDecision'
import { UploadCancelled } from '@/tarn/outgoing/uploads'
import { currentPairingScope } from '@/tarn/pairing/pairingScope'
import { quoted } from '@/tarn/words/quotes'
import { type Titled, tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { fromHere, type GoOn } from '@/ui/navigation/fromHere'
import { afterSaying, type ComposerHost, type Composition, type MentionChip } from './composition'
import { clearQuote, quoteInto, readInbox } from './seams/composerInbox'
import { typedCommand } from './slash/slashCommands'

export async function send(composition: Composition): Promise<void> {
  const goOn = fromHere()
  const pressedIn = composition.host
  const titled = pressedIn.aboutChat?.()
  const owner = currentPairingScope()
  const pressedFor = composition.text
  const isPreparing = composition.attachments.some(({ pending }) => pending)
  if (!composition.now().waiting && isPreparing) {
    // Whoever typed on would be led to the new chat in mid-word. Beside a mouse his words go along.
    if (pressedIn.onBegun) composition.change({ keyboard: afterSaying() })
    const prepared = await composition.whileWaiting(Promise.all(composition.attaching))
    // The user was told. Without the picture that it is about, the message would say something else.
    if (prepared.includes(false)) return
  }
  let decision = decideSend(factsOf(composition))
  if (decision.do === 'upload-then-send') {
    if (!(await uploaded(composition, titled))) return
    decision = decideSend({ ...factsOf(composition), uploads: 'none' })
  }
  // The phone has moved to another computer. The message stays in its draft, where the first one's chats are.
  if (currentPairingScope() !== owner) return
  if (decision.do === 'none') return
  if (decision.do === 'hold') {
    composition.outgoing.drafts.flushDrafts()
    return tell(t('Not sent yet'), holdReason(decision.reason))
  }
  if (await ranAsCommand(composition, goOn, titled)) return
  await handOver(composition, decision, { pressedIn, pressedFor, goOn, titled })
}

function factsOf(composition: Composition): SendFacts {
  const { host, attachments, outgoing } = composition
  const states = attachments.map(({ id, pending, uploaded }) => {
    if (uploaded) return 'done'
    return (!pending && outgoing.uploads.uploadStateOf(id)?.status) || 'uploading'
  })
  const worst = (['failed', 'uploading', 'done'] as const).find(state => states.includes(state))
  return {
    content: onlyVisible(composition.text).trim() !== '' || attachments.length > 0,
    errorShown: host.blocked,
    online: host.connected,
    sendsOffline: host.sendsOffline ?? false,
    waitingForUploads: composition.now().waiting,
    uploads: (host.uploads && worst) ?? 'none',
    queues: host.queues ?? false,
    canQueue: host.onQueue !== undefined,
  }
}

/** False when a file could not be uploaded, or was taken away meanwhile. */
async function uploaded(composition: Composition, titled?: Titled): Promise<boolean> {
  const { host, attachments, outgoing } = composition
  if (!host.uploads) return true
  try {
    const done = await composition.whileWaiting(outgoing.uploads.ensureUploaded(attachments, host.uploads))
    const refs = new Map(done.map(attachment => [attachment.id, attachment]))
    composition.changeAttachments(held => held.map(attachment => refs.get(attachment.id) ?? attachment))
    return true
  } catch (failure) {
    if (!(failure instanceof UploadCancelled))
      tell(t("Couldn't upload an attachment"), plainFailure(failure), titled)
    return false
  }
}

/** A text that is a command and nothing else may be for the phone. Files and chips stay for the next message. */
async function ranAsCommand(composition: Composition, goOn: GoOn, titled?: Titled): Promise<boolean> {
  const name = typedCommand(composition.text.trim())
  return name !== null && runCommand(composition, name, goOn, titled)
}

/** True when nothing is left to do: the command ran, or the user was told why not. */
export async function runCommand(
  composition: Composition,
  name: string,
  goOn: GoOn,
  titled?: Titled,
): Promise<boolean> {
  const { text } = composition
  const running = composition.host.onSlashCommand?.(name, goOn)
  if (!running) return false
  // Beside a mouse one types on at once, and what is typed is the next message.
  const typesOn = hasMouse()
  if (typesOn) composition.write('')
  try {
    await running
    haptics.send()
    composition.change({ closedSlash: null })
    // The computer may have taken its time, and the user may be writing the next message.
    if (typesOn || composition.text !== text) return true
    composition.write('')
    composition.outgoing.drafts.flushDrafts()
    composition.change({ keyboard: afterSaying() })
  } catch (failure) {
    if (typesOn && composition.text === '') composition.write(text)
    tell(t('Couldn’t send'), plainFailure(failure), titled)
  }
  return true
}

/** A message with the parts that it was made of. */
interface Written {
  readonly message: string
  readonly typed: string
  readonly chips: readonly MentionChip[]
  readonly quote: string | null
  readonly app: ChatApp | null
  readonly attachments: readonly Attachment[]
}

function written(composition: Composition, text: string): Written {
  // Whoever wrote it, or where it was copied: an agent gets what the user saw.
  const typed = onlyVisible(text).trim()
  const { chips } = composition.now()
  const { quote } = readInbox(composition.host.inboxKey)
  const names = chips.flatMap(({ label }) => (composition.mentions(typed, label) ? [] : mentioned(label)))
  const body = [...names, typed].filter(Boolean).join(' ')
  return {
    message: quote === null ? body : quoted(quote, body),
    typed,
    chips,
    quote,
    app: composition.mentionedApp,
    attachments: composition.attachments,
  }
}

interface Press {
  pressedIn: ComposerHost
  pressedFor: string
  goOn: GoOn
  titled?: Titled
}

async function handOver(
  composition: Composition,
  decision: SendDecision,
  { pressedIn, pressedFor, goOn, titled }: Press,
): Promise<void> {
  const { outgoing } = composition
  // What was typed on while the files were got ready is the beginning of the next message.
  const { text } = composition
  const since = text.startsWith(pressedFor) ? text.slice(pressedFor.length) : ''
  const host = composition.host.startsIn === pressedIn.startsIn ? composition.host : pressedIn
  const content = written(composition, text.slice(0, text.length - since.length))
  const { message, attachments, app } = content
  const queues = decision.do === 'queue'
  const hand = (queues && host.onQueue) || host.onSend
  haptics.send()
  // The message leaves the draft in the same write in which it enters the outbox or the queue.
  const handed = outgoing.store.together(async () => {
    const writesOn = since.trim() !== ''
    composition.clear(content.typed, writesOn)
    if (writesOn) {
      composition.write(since.trimStart())
      // It had been saved with what leaves now.
      outgoing.drafts.flushDrafts()
    }
    if (host.inboxKey) clearQuote(host.inboxKey)
    const taken = hand(message, attachments, ...(app ? ([app.mention] as const) : []))
    goOn(() => host.onBegun?.())
    await taken
  })
  try {
    await handed
    // Outbox and queue still need the files.
    if (queues || host.sendsOffline) return
    for (const { id } of attachments) outgoing.uploads.forgetUpload(id)
    letGoOf(outgoing.files, attachments)
  } catch (failure) {
    bringBack(composition, content, failure instanceof MessageRefused ? failure.text : null)
    tell(t('Message not sent'), plainFailure(failure), titled)
  }
}

/** Puts the message back before what was written since, unless it is `inDraft` already, and takes it apart again. */
function bringBack(composition: Composition, content: Written, inDraft: string | null): void {
  const { outgoing, draftKey, host } = composition
  const { typed, chips, quote, app, attachments } = content
  const message = (inDraft ?? content.message).trim()
  outgoing.store.together(() => {
    if (inDraft === null) outgoing.drafts.restoreToDraft(draftKey, { text: message, attachments })
    const { text } = composition
    if (!text.startsWith(message)) return
    const since = text.slice(message.length).trim()
    composition.write([typed, since].filter(Boolean).join('\n\n'))
    composition.change({ chips: [...chips, ...composition.now().chips] })
    if (app && !composition.mentionedApp) composition.keepApp(app)
    if (quote !== null && host.inboxKey && readInbox(host.inboxKey).quote === null)
      quoteInto(host.inboxKey, quote)
    outgoing.drafts.flushDrafts()
  })
}
