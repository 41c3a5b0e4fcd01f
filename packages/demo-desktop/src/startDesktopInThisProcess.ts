// Runs a demo desktop in this process.
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { ManualClock, systemClock } from './clock.ts'
import type { DemoDesktop, DemoDesktopOptions, PairingLinkFormat } from './demoDesktop.ts'
import { startDesktopSimulation } from './desktop.ts'
import { createManyAutomationEvents } from './samples/automations.ts'
import { createLongChat } from './samples/createLongChat.ts'
import { createLongSampleRoom } from './samples/tarnbots.ts'
import { FaultInjector } from './service/faultInjector.ts'
import { RequestLog } from './service/requestLog.ts'

/**
 * Starts the desktop from one config object and returns methods that close over the variable
 * `desktop`. goOnline puts a new desktop into that variable, so the methods have to read it when
 * they are called and not keep a copy. The clock, the faults and the request log are created once
 * and handed to each new start, together with the same folder and port. Closing takes the desktop
 * offline and removes the folder if it was created here.
 */
export async function startDesktopInThisProcess(options: DemoDesktopOptions): Promise<DemoDesktop> {
  const dataFolder = options.folder ?? mkdtempSync(path.join(tmpdir(), 'tarn-desktop-'))
  const manualClock = options.time === 'by hand' ? new ManualClock(Date.now()) : null
  // A clock from the options wins over the manual one; real time is the last resort.
  const clock = options.clock ?? manualClock ?? systemClock
  const faults = new FaultInjector(clock)
  const requestLog = new RequestLog()
  const desktopConfig = {
    folder: dataFolder,
    host: options.network ? '0.0.0.0' : '127.0.0.1',
    port: options.port ?? 0,
    web: options.web ?? null,
    appOrigins: new Set(options.appOrigins),
    clock,
    speed: options.speed ?? 1,
    faults,
    requestLog,
    ...(options.plain && { plain: true }),
  }
  let desktop = await startDesktopSimulation(desktopConfig)
  let isRunning = true
  // With port 0 the system picks a free port, say 51234. Keeping it in the config makes goOnline
  // open 51234 again, so `origin` still holds after a restart.
  desktopConfig.port = desktop.port
  const origin = `http://127.0.0.1:${desktop.port}`

  // Changes between online and offline run one after the other, because the port can't be opened again before it is
  // closed.
  let lastTransition = Promise.resolve()
  const afterLastTransition = (work: () => Promise<void>) => {
    // `work` is passed for both outcomes, so a failed transition doesn't block the ones after it.
    // Whoever asked for the failed one still gets its rejection.
    lastTransition = lastTransition.then(work, work)
    return lastTransition
  }
  const goOffline = () =>
    afterLastTransition(async () => {
      // Checked when its turn comes, not when goOffline is called, so two calls in a row close the
      // desktop once.
      if (!isRunning) return
      isRunning = false
      await desktop.close()
    })
  const goOnline = () =>
    afterLastTransition(async () => {
      if (isRunning) return
      desktop = await startDesktopSimulation(desktopConfig)
      // Set only after the start has succeeded, so goOnline can be tried again after a failure.
      isRunning = true
    })

  faults.restart = () => {
    // Neither call is awaited; the queue makes the start wait for the close.
    void goOffline()
    void goOnline()
  }

  return {
    origin,
    port: desktop.port,
    async newPairingLink(format = 'link', validForMs) {
      return formatPairingLink(format, origin, desktop.pairing.createPairingCode(validForMs))
    },
    // Every link format ends with the pairing code.
    untilPaired: link => desktop.pairing.waitUntilCodeRedeemed(/[\w-]*$/.exec(link)![0]),
    async dropConnections() {
      desktop.dropConnections()
    },
    async stall() {
      faults.stallConnections()
    },
    async resume() {
      faults.resumeConnections()
    },
    goOffline,
    goOnline,
    async restart() {
      await goOffline()
      await goOnline()
    },
    // Without `times`, addFault receives undefined and its own default applies, whereas
    // injectFault passes 1.
    async refuse(tag, message = 'Not now.', details = {}, times) {
      faults.addFault(tag, { kind: 'refused', message, details }, times)
    },
    async injectFault(tag, fault, times = 1) {
      faults.addFault(tag, fault, times)
    },
    async startRandomFaults(run) {
      faults.startRandomFaults(run)
    },
    async setWorktreeDelay(ms) {
      faults.worktreeDelayMs = ms
    },
    async clearFaults(tag) {
      faults.clearFaults(tag)
    },
    async advance(ms) {
      if (!manualClock) throw new Error('This desktop runs on real time. Start it with time "by hand".')
      await manualClock.advance(ms)
    },
    async receivedRequests(tagIdOrText) {
      return requestLog.findRequests(tagIdOrText)
    },
    untilReceived: (tagIdOrText, times = 1) => requestLog.waitForRequests(tagIdOrText, times),
    untilIdle: threadId => desktop.agents.waitUntilIdle(threadId),
    async addLongChat(turns, { tarnbotId, askedOnce } = {}) {
      const { projects } = desktop.workspace
      const project = tarnbotId ? desktop.workspace.findProject(tarnbotId) : projects.current[0]
      if (!project) throw new Error('There is no project.')
      const start = {
        id: randomUUID(),
        projectId: project.id,
        title: `${turns} nights`,
        cwd: project.workspaceRoot,
        model: { provider: 'claudeAgent', instanceId: 'claudeAgent', model: 'claude-opus-5-5' },
      }
      // Create the chat twice: first to find out how long it lasts, and then so that it ends now.
      const durationMs = Date.parse(createLongChat(turns, { ...start, at: 0 }, askedOnce).updatedAt)
      // If the chat created at 0 was last updated at 3600000, this one starts an hour before now.
      const thread = createLongChat(turns, { ...start, at: clock.now() - durationMs }, askedOnce)
      // A Tarnbot continues in a thread that is created now, even if the thread starts with older messages.
      desktop.workspace.addThread(
        tarnbotId ? { ...thread, createdAt: desktop.workspace.currentIsoTime() } : thread,
      )
      // By now the thread is in the workspace, so the id that is stored here can be found.
      if (tarnbotId) desktop.projectAgents.update(tarnbotId, { coordinatorThreadId: thread.id })
      return thread.id
    },
    async addRoom(lines) {
      return desktop.rooms.saveRoom(createLongSampleRoom(clock.now(), lines)).id
    },
    async replaceTasks(tasks, runs) {
      const { automations } = desktop
      for (const { id } of automations.current.definitions)
        automations.record({ type: 'definition-deleted', automationId: id })
      for (const event of createManyAutomationEvents(clock.now(), tasks, runs)) automations.record(event)
    },
    async countMessages(text) {
      const messages = desktop.workspace.allThreads().flatMap(thread => thread.messages)
      // The whole text must match, so a text that users' messages contain twice gives 2, and a
      // longer message quoting it adds nothing.
      return messages.filter(message => message.role === 'user' && message.text === text).length
    },
    async thread(id) {
      return desktop.workspace.findThreadStore(id)?.current ?? null
    },
    async threads() {
      return desktop.workspace.allThreads()
    },
    async request(tag, payload = {}) {
      // The handler is called directly, without a connection in between.
      const handler = desktop.service.requestHandler(tag)
      if (!handler) throw new Error(`Unknown request tag: ${tag}`)
      return handler(payload, { deviceId: 'desktop', origin })
    },
    async close() {
      faults.clearFaults()
      // This also waits for transitions that are already queued, so the desktop is closed before
      // its folder is deleted.
      await goOffline()
      if (!options.folder) rmSync(dataFolder, { recursive: true, force: true })
    },
  }
}

function formatPairingLink(format: PairingLinkFormat, origin: string, code: string): string {
  switch (format) {
    case 'link':
      return `${origin}/pair#token=${code}`
    case 'words':
      return `${origin} ${code}`
    case 'app':
      return `tarn://pair?${new URLSearchParams({ origin, token: code })}`
  }
}
