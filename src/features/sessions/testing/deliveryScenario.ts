// One thing that a user has sent, and that is on its way while something happens to it: on this phone, in another window,
// on another phone or at the computer. In the end it tells where the words are, as a person would see them.
import { randomUUID } from 'node:crypto'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { vi } from 'vitest'
import type { RuntimeMode } from '@/tarn/agentProviders'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { draftKey } from '@/tarn/outgoing/drafts'
import type { NewOutgoingMessage } from '@/tarn/outgoing/outbox'
import { ManualClock } from '@/tarn/testing/manualClock'
import { dismissActiveDialog, getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { TrafficMonitor } from '../../connection/testing/appRun'
import { TestBrowser, TestPhone } from '../../connection/testing/testPhone'
import type { ChangedSessionSettings } from '../useWorkspace'

export const PROJECT = 'project-lighthouse'
export const TARNBOT = 'tarnbot-ada'
export const ROOM = 'room-watch'
/** A person has the newest answer of his computer by then, and a link that is lost is there again. */
const SETTLE_MS = 120_000

const content = 'Papers'
export const papers: Attachment = {
  id: 'papers',
  name: 'papers.txt',
  mimeType: 'text/plain',
  size: content.length,
  uri: '',
  data: Buffer.from(content).toString('base64'),
}

export class DeliveryScenario {
  readonly traffic = new TrafficMonitor()
  readonly clock = new ManualClock(Date.now(), this.traffic.untilIdle)
  readonly browser = new TestBrowser()
  readonly phone = new TestPhone(this.clock, this.traffic, this.browser)
  readonly chat: string = randomUUID()
  readonly newChat: string = randomUUID()
  /** Stands in what is sent, and nowhere else. */
  readonly word: string = `word${Math.floor(Math.random() * 1e9)}.`
  text = this.word
  /** With which a new chat begins. */
  access: RuntimeMode = 'supervised'
  desktop!: DemoDesktop
  private hasFile = false
  private readonly others: TestPhone[] = []
  private chatsBefore = new Set<string>()

  async start(nature: { plain?: boolean }): Promise<this> {
    this.desktop = await startDemoDesktop({ clock: this.clock, speed: 20, ...nature })
    const [sample] = await this.desktop.threads()
    const { modelSelection } = sample!
    const title = 'The chat'
    await this.dispatchAtComputer('thread.create', { projectId: PROJECT, title, modelSelection })
    await this.sayAtComputer('Good evening')
    await this.pair(this.phone)
    this.phone.workspace.value().watch(this.chat)
    await this.clock.advance(5000)
    this.chatsBefore = new Set((await this.desktop.threads()).map(({ id }) => id))
    return this
  }

  /** With the same computer, perhaps anew. */
  async pair(phone: TestPhone): Promise<void> {
    const pairing = phone.now.pair(await this.desktop.newPairingLink())
    await this.clock.advance(3000)
    await pairing
  }

  /** Of the same browser. */
  async openWindow(): Promise<TestPhone> {
    const window = new TestPhone(this.clock, this.traffic, this.browser)
    this.others.push(window)
    await this.clock.advance(3000)
    return window
  }

  /** A command of the person at the computer, about the chat unless another one is named. */
  dispatchAtComputer(type: string, more: object = {}): Promise<unknown> {
    const command = { type, threadId: this.chat, commandId: randomUUID(), ...more }
    return this.desktop.request('orchestration.dispatchCommand', command)
  }

  sayAtComputer(text: string): Promise<unknown> {
    const message = { messageId: randomUUID(), role: 'user', text, attachments: [] }
    return this.dispatchAtComputer('thread.turn.start', { message })
  }

  async sendMessage(conversationId: string, more: Partial<NewOutgoingMessage> = {}): Promise<void> {
    this.hasFile = more.attachments !== undefined
    if (more.steer) {
      await this.sayAtComputer('stall')
      await this.clock.advance(1000)
    }
    const { outbox } = this.phone.outgoing
    outbox.submitMessage({ conversationId, text: this.text, ...more }).catch(() => {})
  }

  startChat(more: object = {}): Promise<void> {
    const start = { projectId: PROJECT, choice: { runtimeMode: this.access, ...more } }
    return this.sendMessage(this.newChat, { start })
  }

  async deleteElsewhere(place: string): Promise<void> {
    const { desktop } = this
    if (place === 'the group') await desktop.request('tarnbotRoom.delete', { roomId: ROOM })
    else if (place !== 'the Tarnbot') await this.dispatchAtComputer('thread.delete', this.threadOf(place))
    else
      await desktop.request('projectAgent.delete', {
        requestId: 'gone',
        projectId: TARNBOT,
        confirmName: 'Ada',
      })
  }

  async archiveElsewhere(place: string): Promise<void> {
    if (place !== 'the Tarnbot') await this.dispatchAtComputer('thread.archive', this.threadOf(place))
    else await this.desktop.request('projectAgent.archive', { requestId: 'archived', projectId: TARNBOT })
  }

  /** Somebody has thought better of it. */
  async replaceElsewhere(): Promise<void> {
    for (const { id: threadId, messages } of await this.desktop.threads()) {
      const said = messages.find(({ text }) => text.includes(this.word))
      if (said)
        await this.dispatchAtComputer('thread.message.edit-and-resend', {
          threadId,
          messageId: said.id,
          text: 'Better',
        })
    }
  }

  private threadOf(place: string) {
    return { threadId: place === 'the chat' ? this.chat : this.newChat }
  }

  /** What the sheet of a chat does, also while that waits to begin. */
  configureChat(conversationId: string, changes: ChangedSessionSettings): void {
    this.phone.workspace
      .value()
      .configureSession(conversationId, changes)
      .catch(() => {})
  }

  /** Pressed on another phone, which is left lying open. Resolves once that says "Stopped", or has tried for long. */
  async stopEverythingElsewhere(): Promise<void> {
    // An app of its own: what this phone knows of a stop must come from the computer.
    vi.resetModules()
    const theirs = await import('../../connection/testing/testPhone')
    const { stopEverything } = await import('@/tarn/stopping/stopEverything')
    const other = new theirs.TestPhone(this.clock, this.traffic)
    this.others.push(other)
    await this.pair(other)
    await this.clock.advance(5000)
    void stopEverything(other.connection.services.adapters.adapterFor(other.now.pairing!))
    await this.clock.advance(5000)
  }

  /** The network is there again, and all that waited for it comes to rest. */
  async reconnectAndSettle(): Promise<void> {
    const { phone, clock } = this
    phone.network.goOnline()
    void phone.now.reconnect()
    await clock.advance(SETTLE_MS)
  }

  /** Where the words are, and what else is left of them. Each place is named once for each time. */
  async messageLocations(): Promise<string[]> {
    const { desktop, phone, word, chat, newChat, chatsBefore } = this
    const places: string[] = []
    if (getActiveDialog()) places.push('told')
    const has = ({ text }: { text: string }) => text.includes(word)
    const names = new Map([
      [chat, 'the chat'],
      [newChat, 'the new chat'],
    ])
    for (const thread of await desktop.threads()) {
      const { id, projectId, messages, archivedAt, runtimeMode, latestTurn, subagentAgentId, worktreePath } =
        thread
      // What is said in a group is told to each of its members.
      if (subagentAgentId) continue
      const name = names.get(id) ?? (projectId === TARNBOT ? 'the Tarnbot' : 'another chat')
      const said = messages.filter(message => message.role === 'user' && has(message))
      if (messages.length === 0 && !chatsBefore.has(id)) places.push('an empty chat')
      const begun = worktreePath && (await this.beganAt(id))
      const more = [
        begun && begun < (await this.copiedAt()) && 'in half a copy',
        archivedAt && 'archived',
        runtimeMode === 'full-access' && 'with full access',
        latestTurn?.state === 'running' && 'at work',
      ]
      for (const { attachments = [] } of said)
        places.push(
          [`said in ${name}`, this.missingFileNote(attachments), ...more].filter(Boolean).join(', '),
        )
    }
    const rooms = (await desktop.request('tarnbotRoom.list')) as {
      lines: { text: string; senderId?: string }[]
    }[]
    const ownLines = rooms.flatMap(({ lines }) => lines.filter(({ senderId }) => !senderId))
    for (const _ of ownLines.filter(has)) places.push('said in the group')

    const { drafts, outbox, queue } = phone.outgoing
    const { fingerprint } = phone.now.pairing!.desktop
    const fields = new Map<string | null, string>([
      [null, 'the next chat'],
      [chat, 'the chat'],
      [`tarnbot:${TARNBOT}`, 'the Tarnbot'],
      [`room:${ROOM}`, 'the group'],
    ])
    for (const place of drafts.chatsAndFieldsWithDrafts(fingerprint)) {
      const key = draftKey(fingerprint, place)
      const count = drafts.readDraft(key).split(word).length - 1
      const name = fields.get(place)
      const field = name ? `in the field of ${name}` : `in no field, but in ${place}`
      const rights =
        this.access === 'full-access' &&
        /supervised/.test(drafts.readDraftOptions(key, '.next')) &&
        'to be asked'
      const whole = [field, this.missingFileNote(drafts.readDraftFiles(key)), rights]
        .filter(Boolean)
        .join(', ')
      for (let time = 0; time < count; time++) places.push(whole)
    }
    for (const _ of outbox.messages.all().filter(has)) places.push('on its way')
    for (const _ of queue.messages.all().filter(has)) places.push('in the queue')
    return places.sort()
  }

  private missingFileNote = (files: readonly unknown[]) =>
    this.hasFile && files.length !== 1 && 'without its file'

  private async beganAt(threadId: string): Promise<number | undefined> {
    const turns = await this.desktop.receivedRequests('thread.turn.start')
    return turns.find(({ payload }) => payload.threadId === threadId)?.at
  }

  private async copiedAt(): Promise<number> {
    const copies = await this.desktop.receivedRequests('git.createDetachedWorktree')
    return copies.find(({ outcome }) => outcome === 'answered')?.at ?? Number.POSITIVE_INFINITY
  }

  async close(): Promise<void> {
    while (getActiveDialog()) dismissActiveDialog()
    for (const phone of [...this.others, this.phone]) phone.close()
    await this.desktop.close()
  }
}
