// Runs a demo desktop in this process.
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { HandClock, systemClock } from './clock.ts'
import type { DemoDesktop, DemoDesktopOptions, PairingForm } from './demoDesktop.ts'
import { openDesktop } from './desktop.ts'
import { manyAutomations } from './samples/automations.ts'
import { longHistory } from './samples/longHistory.ts'
import { longRoom } from './samples/tarnbots.ts'
import { Receipts } from './service/receipts.ts'
import { Trouble } from './service/trouble.ts'

/**
 * Opens a desktop from the object `place` and returns methods that share the variable `desktop`,
 * which comeBack replaces. One Trouble serves every desktop opened here, so its rules, its seeded
 * run and a stall outlast a restart. Leaving and coming back go through a queue, whether a caller
 * or a fault asks for them.
 */
export async function startHere(options: DemoDesktopOptions): Promise<DemoDesktop> {
  const own = options.folder ?? mkdtempSync(path.join(tmpdir(), 'tarn-desktop-'))
  const handClock = options.time === 'by hand' ? new HandClock(Date.now()) : null
  const clock = options.clock ?? handClock ?? systemClock
  const trouble = new Trouble(clock)
  const receipts = new Receipts()
  const place = {
    folder: own,
    host: options.network ? '0.0.0.0' : '127.0.0.1',
    port: options.port ?? 0,
    web: options.web ?? null,
    appOrigins: new Set(options.appOrigins),
    clock,
    speed: options.speed ?? 1,
    trouble,
    receipts,
    ...(options.plain && { plain: true }),
  }
  let desktop = await openDesktop(place)
  let running = true
  // `place` may have asked for port 0, meaning any free one. Storing the real port lets comeBack
  // open the same one, which `origin` relies on.
  place.port = desktop.port
  const origin = `http://127.0.0.1:${desktop.port}`

  // One after the other: a port can't be opened again before it is closed.
  let moving = Promise.resolve()
  const inTurn = (work: () => Promise<void>) => {
    // The next work runs even if the one before it failed; otherwise one rejection would stop all
    // later moves.
    moving = moving.then(work, work)
    return moving
  }
  const goAway = () =>
    inTurn(async () => {
      if (!running) return
      // Set before closing, so that comeBack opens a desktop even if the close fails.
      running = false
      await desktop.close()
    })
  const comeBack = () =>
    inTurn(async () => {
      if (running) return
      desktop = await openDesktop(place)
      running = true
    })

  // Trouble calls this in the middle of `next`. The queue starts its work asynchronously, so
  // `next` returns its fault before the desktop begins to close.
  trouble.restart = () => {
    void goAway()
    void comeBack()
  }

  return {
    origin,
    port: desktop.port,
    async newPairingLink(form = 'link', validForMs) {
      return pairingText(form, origin, desktop.pairing.newCode(validForMs))
    },
    // Every form of a link ends with its code.
    untilPaired: link => desktop.pairing.untilRedeemed(/[\w-]*$/.exec(link)![0]),
    async dropEveryLink() {
      desktop.dropEveryLink()
    },
    async stall() {
      // No timer is set here, unlike for a fault of kind `stall`. Waiting work is kept in order
      // until something resumes it.
      trouble.stall()
    },
    async resume() {
      trouble.resume()
    },
    goAway,
    comeBack,
    async restart() {
      await goAway()
      await comeBack()
    },
    async refuse(tag, message = 'Not now.', details = {}, times) {
      // Without `times` the rule holds until it is taken back, because `add` then counts from
      // infinity. misbehave uses its rule up after one hit.
      trouble.add(tag, { kind: 'refused', message, details }, times)
    },
    async misbehave(tag, fault, times = 1) {
      trouble.add(tag, fault, times)
    },
    async startFaults(run) {
      // Rules added by tag come first; the seeded run is asked only when no rule matches.
      trouble.start(run)
    },
    async copySlowly(ms) {
      trouble.copyMs = ms
    },
    async behave(tag) {
      // With a tag, only rules and late answers with exactly that tag go, and rules for null stay.
      // Without one, the seeded run, the copy delay and a stall end too.
      trouble.end(tag)
    },
    async advance(ms) {
      if (!handClock) throw new Error('This desktop runs on real time. Start it with time "by hand".')
      await handClock.advance(ms)
    },
    async received(what) {
      return receipts.of(what)
    },
    untilReceived: (what, times = 1) => receipts.until(what, times),
    untilQuiet: threadId => desktop.agents.quiet(threadId),
    async addHistory(turns, { tarnbotId, askedOnce } = {}) {
      const { projects } = desktop.workspace
      const project = tarnbotId ? desktop.workspace.project(tarnbotId) : projects.now[0]
      if (!project) throw new Error('There is no project.')
      const start = {
        id: randomUUID(),
        projectId: project.id,
        title: `${turns} nights`,
        cwd: project.workspaceRoot,
        model: { provider: 'claudeAgent', instanceId: 'claudeAgent', model: 'claude-opus-5-5' },
      }
      // The first history starts at 0, so the time of its last update is also its length. If that
      // is 60000, the second one starts a minute ago and ends now.
      const lasted = Date.parse(longHistory(turns, { ...start, at: 0 }, askedOnce).updatedAt)
      const thread = longHistory(turns, { ...start, at: clock.now() - lasted }, askedOnce)
      desktop.workspace.addThread(thread)
      if (tarnbotId) desktop.companions.change(tarnbotId, { coordinatorThreadId: thread.id })
      return thread.id
    },
    async addRoom(lines) {
      return desktop.rooms.put(longRoom(clock.now(), lines)).id
    },
    async haveTasks(tasks, runs) {
      const { automations } = desktop
      // Removes the definitions that are there, so that only the new tasks remain.
      for (const { id } of automations.now.definitions)
        automations.record({ type: 'definition-deleted', automationId: id })
      for (const event of manyAutomations(clock.now(), tasks, runs)) automations.record(event)
    },
    async countMessages(text) {
      const messages = desktop.workspace.allThreads().flatMap(thread => thread.messages)
      return messages.filter(message => message.role === 'user' && message.text === text).length
    },
    async thread(id) {
      return desktop.workspace.thread(id)?.now ?? null
    },
    async threads() {
      return desktop.workspace.allThreads()
    },
    async ask(tag, payload = {}) {
      const answer = desktop.service.request(tag)
      if (!answer) throw new Error(`Unknown request tag: ${tag}`)
      return answer(payload, { deviceId: 'desktop', origin })
    },
    async close() {
      // Lets go of late answers and stalled work before the desktop closes.
      trouble.end()
      await goAway()
      // Only a folder that was created here is deleted; one from the options belongs to the
      // caller.
      if (!options.folder) rmSync(own, { recursive: true, force: true })
    },
  }
}

function pairingText(form: PairingForm, origin: string, code: string): string {
  switch (form) {
    case 'link':
      // The code is in the fragment, which browsers don't send to the server.
      return `${origin}/pair#token=${code}`
    case 'words':
      return `${origin} ${code}`
    case 'app':
      return `tarn://pair?${new URLSearchParams({ origin, token: code })}`
  }
}
