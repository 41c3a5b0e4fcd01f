// Sign-in by QR code. The computer provides a code, the user scans it with the service's app, and the phone polls the
// computer until the sign-in is complete.
import { t } from '@/i18n'
import type { Clock, Stop } from '@/tarn/clock'
import type { RunCommand } from '@/tarn/methods/command'
import { createListeners } from '@/ui/listeners'
import { failureText } from '../appWording'

const MIN_POLL_DELAY_MS = 2000
const FAILED_POLL_DELAY_MS = 3000
const MAX_FAILURES = 3
const MAX_POLL_DELAY_MS = 60_000

export interface QrCodeSignInState {
  phase: 'intro' | 'loading' | 'pending' | 'expired' | 'failed'
  /** The QR code as a data URL. */
  image: string | null
  /** URL of the page that the QR code opens. */
  verificationUrl: string | null
  noticeUrl: string | null
  message: string | null
}

const INITIAL_STATE: QrCodeSignInState = {
  phase: 'intro',
  image: null,
  verificationUrl: null,
  noticeUrl: null,
  message: null,
}

interface QrSignInOptions {
  command: RunCommand
  clock: Clock
  service: { pluginId: string; name: string }
  onConnected: () => void
}

export class QrCodeSignIn {
  private readonly options: QrSignInOptions
  private readonly listeners = createListeners()
  readonly subscribe = this.listeners.subscribe
  private state = INITIAL_STATE
  /**
   * Increases with each new code and when the sheet is closed, so that late responses to earlier requests can be
   * ignored.
   */
  private generation = 0
  private stopTimer: Stop = () => {}

  constructor(options: QrSignInOptions) {
    this.options = options
  }

  readonly snapshot = (): QrCodeSignInState => this.state

  /**
   * Requests a code. If the computer is already signed in, it returns no code, and the sheet reports success. `force`
   * requests a new code anyway.
   */
  readonly begin = async (force: boolean): Promise<void> => {
    const { command, service } = this.options
    const generation = this.cancelPendingPolls()
    this.updateSignInState({ ...INITIAL_STATE, phase: 'loading' })
    try {
      const { pluginId } = service
      const response = await command('apps.serviceQrBegin', { pluginId, ...(force && { force }) })
      if (generation !== this.generation) return
      if (response.status === 'connected') return this.options.onConnected()
      const { qrImageDataUrl = '', verificationUrl, noticeUrl, retryAfterSeconds } = response
      this.updateSignInState({
        phase: 'pending',
        // The value comes from outside the app. Allow only inline images, so that no other URL is loaded.
        image: /^data:image\//i.test(qrImageDataUrl) ? qrImageDataUrl : null,
        verificationUrl: verificationUrl ?? null,
        noticeUrl: noticeUrl ?? null,
        message: null,
      })
      this.scheduleStatusPoll(pollDelayMs(retryAfterSeconds), 0)
    } catch (failure) {
      if (generation === this.generation) this.showSignInFailure(failureText(failure))
    }
  }

  /** Stops polling. Called when the sheet is closed. */
  readonly stop = (): void => {
    this.cancelPendingPolls()
  }

  private cancelPendingPolls(): number {
    this.stopTimer()
    return ++this.generation
  }

  private updateSignInState(state: QrCodeSignInState): void {
    this.state = state
    this.listeners.notify()
  }

  private showSignInFailure(message: string): void {
    const { name } = this.options.service
    const text = message || t({ en: 'Tarn could not connect {name}.', zh: '无法连接 {name}。' }, { name })
    this.updateSignInState({ ...INITIAL_STATE, phase: 'failed', message: text })
  }

  private scheduleStatusPoll(ms: number, failureCount: number): void {
    this.stopTimer = this.options.clock.after(ms, () => void this.pollSignInStatus(failureCount))
  }

  private async pollSignInStatus(failureCount: number): Promise<void> {
    const { command, service } = this.options
    const { generation } = this
    const response = await command('apps.serviceQrPoll', { pluginId: service.pluginId }).catch(
      (failure: unknown) => ({
        status: 'failed',
        message: failureText(failure),
        retryAfterSeconds: undefined,
      }),
    )
    if (generation !== this.generation) return
    const { status, message = '', retryAfterSeconds } = response
    if (status === 'connected') return this.options.onConnected()
    if (status === 'expired') {
      const text =
        message ||
        t({
          en: 'This QR code has expired. Generate a new one to continue.',
          zh: '二维码已过期，请重新生成以继续。',
        })
      this.updateSignInState({ ...INITIAL_STATE, phase: 'expired', message: text })
    } else if (status !== 'failed') this.scheduleStatusPoll(pollDelayMs(retryAfterSeconds), 0)
    else if (failureCount + 1 < MAX_FAILURES) this.scheduleStatusPoll(FAILED_POLL_DELAY_MS, failureCount + 1)
    else this.showSignInFailure(message)
  }
}

/** The delay has an upper limit, because timers on phones fire immediately if their delay is too long. */
const pollDelayMs = (seconds = 0) => Math.min(Math.max(MIN_POLL_DELAY_MS, seconds * 1000), MAX_POLL_DELAY_MS)
