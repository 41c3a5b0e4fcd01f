// One sign-in by QR code: the computer shows a code, the user scans it with the service's app, and the computer is
// asked until it knows.
import { t } from '@/i18n'
import type { Clock, Stop } from '@/tarn/clock'
import type { Command } from '@/tarn/methods/vocabulary'
import { createListeners } from '@/ui/listeners'
import { failureText } from '../appWording'

const POLL_MIN_MS = 2000
const POLL_RETRY_MS = 3000
const MOST_FAILURES = 3
const LONGEST_WAIT_MS = 60_000

export interface QrSignInState {
  phase: 'intro' | 'loading' | 'pending' | 'expired' | 'failed'
  /** The code, as a picture's data. */
  image: string | null
  /** Leads to the same place as the code. */
  verificationUrl: string | null
  noticeUrl: string | null
  message: string | null
}

const INTRO: QrSignInState = {
  phase: 'intro',
  image: null,
  verificationUrl: null,
  noticeUrl: null,
  message: null,
}

interface QrSignInNeeds {
  command: Command
  clock: Clock
  service: { pluginId: string; name: string }
  onConnected: () => void
}

export class QrSignIn {
  private readonly needs: QrSignInNeeds
  private readonly listeners = createListeners()
  readonly subscribe = this.listeners.subscribe
  private state = INTRO
  /** An answer to an earlier code, or to a sheet that was closed, means nothing any more. */
  private generation = 0
  private stopTimer: Stop = () => {}

  constructor(needs: QrSignInNeeds) {
    this.needs = needs
  }

  readonly snapshot = (): QrSignInState => this.state

  /** `force` asks for a new code though the computer may still be signed in. */
  readonly begin = async (force: boolean): Promise<void> => {
    const { command, service } = this.needs
    const generation = this.next()
    this.set({ ...INTRO, phase: 'loading' })
    try {
      const { pluginId } = service
      const begun = await command('apps.serviceQrBegin', { pluginId, ...(force && { force }) })
      if (generation !== this.generation) return
      if (begun.status === 'connected') return this.needs.onConnected()
      const { qrImageDataUrl = '', verificationUrl, noticeUrl, retryAfterSeconds } = begun
      this.set({
        phase: 'pending',
        // Nothing but a picture may be loaded by what came from outside.
        image: /^data:image\//i.test(qrImageDataUrl) ? qrImageDataUrl : null,
        verificationUrl: verificationUrl ?? null,
        noticeUrl: noticeUrl ?? null,
        message: null,
      })
      this.pollAfter(waitOf(retryAfterSeconds), 0)
    } catch (failure) {
      if (generation === this.generation) this.fail(failureText(failure))
    }
  }

  /** For good when the sheet is closed. */
  readonly stop = (): void => {
    this.next()
  }

  private next(): number {
    this.stopTimer()
    return ++this.generation
  }

  private set(state: QrSignInState): void {
    this.state = state
    this.listeners.notify()
  }

  private fail(message: string): void {
    const { name } = this.needs.service
    const words = message || t({ en: 'Tarn could not connect {name}.', zh: '无法连接 {name}。' }, { name })
    this.set({ ...INTRO, phase: 'failed', message: words })
  }

  private pollAfter(ms: number, failures: number): void {
    this.stopTimer = this.needs.clock.after(ms, () => void this.poll(failures))
  }

  private async poll(failures: number): Promise<void> {
    const { command, service } = this.needs
    const { generation } = this
    const answer = await command('apps.serviceQrPoll', { pluginId: service.pluginId }).catch(
      (failure: unknown) => ({
        status: 'failed',
        message: failureText(failure),
        retryAfterSeconds: undefined,
      }),
    )
    if (generation !== this.generation) return
    const { status, message = '', retryAfterSeconds } = answer
    if (status === 'connected') return this.needs.onConnected()
    if (status === 'expired') {
      const words =
        message ||
        t({
          en: 'This QR code has expired. Generate a new one to continue.',
          zh: '二维码已过期，请重新生成以继续。',
        })
      this.set({ ...INTRO, phase: 'expired', message: words })
    } else if (status !== 'failed') this.pollAfter(waitOf(retryAfterSeconds), 0)
    else if (failures + 1 < MOST_FAILURES) this.pollAfter(POLL_RETRY_MS, failures + 1)
    else this.fail(message)
  }
}

/** A phone's timer that is told too long a time runs out at once. */
const waitOf = (seconds = 0) => Math.min(Math.max(POLL_MIN_MS, seconds * 1000), LONGEST_WAIT_MS)
