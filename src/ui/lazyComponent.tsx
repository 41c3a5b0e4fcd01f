// Views whose code comes when they are first needed. A browser fetches it from the computer, which may be away just then,
// or has another version of the app by now.
import { type ComponentType, lazy, type ReactNode, Suspense } from 'react'
import { t } from '@/i18n'
import { isNewerAppAvailable, reloadApp } from '@/platform/newerApp'
import { ask } from './dialogs/dialogQueue'
import { ErrorBoundary } from './faults/ErrorBoundary'

const RETRY_MS = 3000

interface WhileLoadingProps {
  /** Stands in the place of the view until its code is there, and where it can't be drawn. Default nothing. */
  whileLoading?: ReactNode
}

export function lazyComponent<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  const View = lazy(async () => ({ default: await loadWithRetry(load) })) as unknown as ComponentType<Props>

  // biome-ignore lint/correctness/noComponentHookFactories: made once per view, never while drawing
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

/** Asks again until it comes. A view that failed to load would stay so until the app begins anew. */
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

/** Once: whoever goes on with the old page knows what it lacks. */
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
