// Loads how much of their limits an agent's accounts have used. Only one request runs at a time: a manual refresh waits
// until a normal request has finished.
import { t } from '@/i18n'
import { isUnsupportedRequestError } from '@/tarn/link/requestErrors'
import type { AccountUsage, AccountUsageResponse } from '@/tarn/usage/accountUsage'

export interface AccountUsageState {
  /** The usage of each account, by account id. The last known values are kept during a refresh, and if it fails. */
  accounts: Readonly<Record<string, AccountUsage>>
  error: string | null
  refreshing: boolean
}

export class AccountUsageLoader {
  private state: AccountUsageState = { accounts: {}, error: null, refreshing: true }
  private running: { isRefresh: boolean; done: Promise<void> } | null = null
  private closed = false
  private readonly request: (forceRefresh: boolean) => Promise<AccountUsageResponse>
  private readonly onChange: (state: AccountUsageState) => void

  constructor(
    request: (forceRefresh: boolean) => Promise<AccountUsageResponse>,
    onChange: (state: AccountUsageState) => void,
  ) {
    this.request = request
    this.onChange = onChange
  }

  fetchUsage(forceRefresh: boolean): Promise<void> {
    if (this.closed) return Promise.resolve()
    const { running } = this
    if (running && forceRefresh && !running.isRefresh) return running.done.then(() => this.fetchUsage(true))
    if (running) return running.done
    this.updateState({ error: null, refreshing: true })
    const done = this.request(forceRefresh)
      .then(
        ({ accounts }) => this.updateState({ accounts, refreshing: false }),
        failure => this.updateState({ error: errorText(failure), refreshing: false }),
      )
      .finally(() => {
        this.running = null
      })
    this.running = { isRefresh: forceRefresh, done }
    return done
  }

  /** Closes the loader. Responses that arrive later are ignored. */
  close(): void {
    this.closed = true
  }

  private updateState(change: Partial<AccountUsageState>): void {
    if (this.closed) return
    this.state = { ...this.state, ...change }
    this.onChange(this.state)
  }
}

function errorText(failure: unknown): string {
  return isUnsupportedRequestError(failure)
    ? t('Update Tarn on your computer to show account usage.')
    : t('Could not refresh usage. Try again.')
}
