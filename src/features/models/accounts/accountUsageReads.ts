// How much the accounts of one agent have used, asked for while someone looks at them: one request at a time, and a
// refresh is never lost behind the first, plain answer.
import { t } from '@/i18n'
import { isUnsupported } from '@/tarn/link/failures'
import type { AccountUsage, AccountUsages } from '@/tarn/usage/accountUsage'

export interface AccountUsageState {
  /** By account id; what was known stays while a refresh runs or fails. */
  accounts: Readonly<Record<string, AccountUsage>>
  error: string | null
  refreshing: boolean
}

export class AccountUsageReads {
  private state: AccountUsageState = { accounts: {}, error: null, refreshing: true }
  private running: { isRefresh: boolean; done: Promise<void> } | null = null
  private closed = false
  private readonly ask: (refresh: boolean) => Promise<AccountUsages>
  private readonly tell: (state: AccountUsageState) => void

  constructor(ask: (refresh: boolean) => Promise<AccountUsages>, tell: (state: AccountUsageState) => void) {
    this.ask = ask
    this.tell = tell
  }

  fetch(refresh: boolean): Promise<void> {
    if (this.closed) return Promise.resolve()
    const { running } = this
    if (running && refresh && !running.isRefresh) return running.done.then(() => this.fetch(true))
    if (running) return running.done
    this.become({ error: null, refreshing: true })
    const done = this.ask(refresh)
      .then(
        ({ accounts }) => this.become({ accounts, refreshing: false }),
        failure => this.become({ error: wordsFor(failure), refreshing: false }),
      )
      .finally(() => {
        this.running = null
      })
    this.running = { isRefresh: refresh, done }
    return done
  }

  /** Answers that are still on their way change nothing any more. */
  close(): void {
    this.closed = true
  }

  private become(change: Partial<AccountUsageState>): void {
    if (this.closed) return
    this.state = { ...this.state, ...change }
    this.tell(this.state)
  }
}

function wordsFor(failure: unknown): string {
  return isUnsupported(failure)
    ? t('Update Tarn on your computer to show account usage.')
    : t('Could not refresh usage. Try again.')
}
