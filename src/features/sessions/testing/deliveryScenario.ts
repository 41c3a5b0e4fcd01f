// A message that the user has sent, and what happens to it before it arrives: on this phone, in another window, on
// another phone or at the computer. In the end, the scenario reports where a user would find the text.
import { randomUUID } from 'node:crypto'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { vi } from 'vitest'
import type { RuntimePermissionMode } from '@/tarn/agentProviders'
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
/** Enough time for a lost connection to be restored and for the phone to get the computer's latest state. */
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
  /** Occurs in the sent text and nowhere else. */
  readonly word: string = `word${Math.floor(Math.random() * 1e9)}.`
  text = this.word
  /** The access with which a new chat starts. */
  access: RuntimePermissionMode = 'supervised'
  desktop!: DemoDesktop
  private hasFile = false
  private readonly otherPhones: TestPhone[] = []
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

  /** Pairs a phone with the computer. The phone may already have been paired with it before. */
  async pair(phone: TestPhone): Promise<void> {
    const pairing = phone.now.pair(await this.desktop.newPairingLink())
    await this.clock.advance(3000)
    await pairing
  }

  /** Opens another window of the same browser. */
  async openWindow(): Promise<TestPhone> {
    const window = new TestPhone(this.clock, this.traffic, this.browser)
    this.otherPhones.push(window)
    await this.clock.advance(3000)
    return window
  }

  /** Runs a command at the computer, in the chat unless `more` names another one. */
  dispatchAtComputer(type: string, more: object = {}): Promise<unknown> {
    const command = { type, threadId: this.chat, commandId: randomUUID(), ...more }
    return this.desktop.request('orchestration.dispatchCommand', command)
  }

  sayAtComputer(text: string, more: object = {}): Promise<unknown> {
    const message = { messageId: randomUUID(), role: 'user', text, attachments: [] }
    return this.dispatchAtComputer('thread.turn.start', { message, ...more })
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

  async deleteElsewhere(targetChat: string): Promise<void> {
    const { desktop } = this
    if (targetChat === 'the group') await desktop.request('tarnbotRoom.delete', { roomId: ROOM })
    else if (targetChat !== 'the Tarnbot')
      await this.dispatchAtComputer('thread.delete', this.threadOf(targetChat))
    else
      await desktop.request('projectAgent.delete', {
        requestId: 'gone',
        projectId: TARNBOT,
        confirmName: 'Ada',
      })
  }

  async archiveElsewhere(targetChat: string): Promise<void> {
    if (targetChat !== 'the Tarnbot')
      await this.dispatchAtComputer('thread.archive', this.threadOf(targetChat))
    else await this.desktop.request('projectAgent.archive', { requestId: 'archived', projectId: TARNBOT })
  }

  /** Someone at the computer edits the message and sends it again. */
  async replaceElsewhere(): Promise<void> {
    for (const { id: threadId, messages } of await this.desktop.threads()) {
      const sentMessage = messages.find(({ text }) => text.includes(this.word))
      if (sentMessage)
        await this.dispatchAtComputer('thread.message.edit-and-resend', {
          threadId,
          messageId: sentMessage.id,
          text: 'Better',
        })
    }
  }

  private threadOf(targetChat: string) {
    return { threadId: targetChat === 'the chat' ? this.chat : this.newChat }
  }

  /** Changes the settings of a chat, as its sheet does, also while the chat still waits to start. */
  configureChat(conversationId: string, changes: ChangedSessionSettings): void {
    this.phone.workspace
      .value()
      .configureSession(conversationId, changes)
      .catch(() => {})
  }

  /** Presses "Emergency stop" on another phone and waits until that phone shows "Stopped", or has tried for a while. */
  async stopEverythingElsewhere(): Promise<void> {
    // Load a second copy of the app, so that this phone can learn of the stop only from the computer.
    vi.resetModules()
    const theirs = await import('../../connection/testing/testPhone')
    const { stopEverything } = await import('@/tarn/stopping/stopEverything')
    const other = new theirs.TestPhone(this.clock, this.traffic)
    this.otherPhones.push(other)
    await this.pair(other)
    await this.clock.advance(5000)
    void stopEverything(other.connection.dependencies.computerAdapters.adapterFor(other.now.pairing!))
    await this.clock.advance(5000)
  }

  /** Reconnects the phone and waits until everything that was pending is done. */
  async reconnectAndSettle(): Promise<void> {
    const { phone, clock } = this
    phone.network.goOnline()
    void phone.now.reconnect()
    await clock.advance(SETTLE_MS)
  }

  /**
   * Lists where the text is, and what else is left of the message. If the text occurs twice in one place, that place is
   * listed twice.
   */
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
      // A message to a group is passed on to each of its members.
      if (subagentAgentId) continue
      const name = names.get(id) ?? (projectId === TARNBOT ? 'the Tarnbot' : 'another chat')
      const userMessages = messages.filter(message => message.role === 'user' && has(message))
      if (messages.length === 0 && !chatsBefore.has(id)) places.push('an empty chat')
      const startedAt = worktreePath && (await this.beganAt(id))
      const more = [
        startedAt && startedAt < (await this.copiedAt()) && 'in half a copy',
        archivedAt && 'archived',
        runtimeMode === 'full-access' && 'with full access',
        latestTurn?.state === 'running' && 'at work',
      ]
      for (const { attachments = [] } of userMessages)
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
    for (const chatOrFieldId of drafts.chatAndFieldIdsWithDrafts(fingerprint)) {
      const key = draftKey(fingerprint, chatOrFieldId)
      const count = drafts.readDraft(key).split(word).length - 1
      const name = fields.get(chatOrFieldId)
      const field = name ? `in the field of ${name}` : `in no field, but in ${chatOrFieldId}`
      const rights =
        this.access === 'full-access' &&
        /supervised/.test(drafts.readSerializedDraftOptions(key, '.next')) &&
        'to be asked'
      const description = [field, this.missingFileNote(drafts.readDraftFiles(key)), rights]
        .filter(Boolean)
        .join(', ')
      for (let time = 0; time < count; time++) places.push(description)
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
    for (const phone of [...this.otherPhones, this.phone]) phone.close()
    await this.desktop.close()
  }
}
