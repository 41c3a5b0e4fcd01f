// Components whose code is loaded on first use. Browsers load it from the computer, which may be unavailable or may
// have a newer version of the app.
import { type ComponentType, lazy, type ReactNode, Suspense } from 'react'
import { t } from '@/i18n'
import { isNewerAppAvailable, reloadApp } from '@/platform/newerApp'
import { ask } from './dialogs/dialogQueue'
import { ErrorBoundary } from './faults/ErrorBoundary'

const RETRY_MS = 3000

interface WhileLoadingProps {
  /** Shown until the code has been loaded, and if the component can't be rendered. Default: nothing. */
  whileLoading?: ReactNode
}

export function lazyComponent<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  const View = lazy(async () => ({ default: await loadWithRetry(load) })) as unknown as ComponentType<Props>

  // biome-ignore lint/correctness/noComponentHookFactories: called once per component, never during a render
  return function LoadedView({ whileLoading = null, ...props }: Props & WhileLoadingProps) {
    return (
      <ErrorBoundary fallback={() => whileLoading}>
        <Suspense fallback={whileLoading}>
          <View {...(props as unknown as Props)} />
        </Suspense>
      </ErrorBoundary>
    )
  }
}

/**
 * Retries until the code has been loaded. Otherwise a component that failed to load would be missing until the app
 * restarts.
 */
export async function loadWithRetry<Code>(load: () => Promise<Code>): Promise<Code> {
  for (;;) {
    try {
      return await load()
    } catch {
      if (await isNewerAppAvailable()) await offerNewerAppOnce()
      await new Promise(resolve => setTimeout(resolve, RETRY_MS))
    }
  }
}

let wasOffered = false

/** Only asks once. A user who keeps using the old page knows that parts of it may be missing. */
async function offerNewerAppOnce(): Promise<void> {
  if (wasOffered) return
  wasOffered = true
  const isWanted = await ask({
    title: t('Tarn was updated'),
    message: t('Some parts won’t load until you reload this page. Your text will be kept.'),
    confirm: t('Reload'),
    isUnsolicited: true,
  })
  if (isWanted) reloadApp()
}
