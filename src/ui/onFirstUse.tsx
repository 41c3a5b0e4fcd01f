// Views whose code comes when they are first needed. A browser fetches it from the computer, which may be away just then,
// or has another version of the app by now.
import { type ComponentType, lazy, type ReactNode, Suspense } from 'react'
import { t } from '@/i18n'
import { isAppNewer, loadNewerApp } from '@/platform/newerApp'
import { ask } from './dialogs/dialogQueue'
import { Boundary } from './faults/Boundary'

const AGAIN_MS = 3000

interface WhileLoading {
  /** Stands in the place of the view until its code is there, and where it can't be drawn. Default nothing. */
  whileLoading?: ReactNode
}

export function onFirstUse<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  const View = lazy(async () => ({ default: await untilThere(load) })) as unknown as ComponentType<Props>

  // biome-ignore lint/correctness/noComponentHookFactories: made once per view, never while drawing
  return function LoadedView({ whileLoading = null, ...props }: Props & WhileLoading) {
    return (
      <Boundary instead={() => whileLoading}>
        <Suspense fallback={whileLoading}>
          <View {...(props as unknown as Props)} />
        </Suspense>
      </Boundary>
    )
  }
}

/** Asks again until it comes. A view that failed to load would stay so until the app begins anew. */
export async function untilThere<Code>(load: () => Promise<Code>): Promise<Code> {
  for (;;) {
    try {
      return await load()
    } catch {
      if (await isAppNewer()) await offerNewerApp()
      await new Promise(resolve => setTimeout(resolve, AGAIN_MS))
    }
  }
}

let isOffered = false

/** Once: whoever goes on with the old page knows what it lacks. */
async function offerNewerApp(): Promise<void> {
  if (isOffered) return
  isOffered = true
  const isWanted = await ask({
    title: t('Tarn was updated'),
    message: t('Some parts won’t load until you reload this page. Your text will be kept.'),
    confirm: t('Reload'),
    unasked: true,
  })
  if (isWanted) loadNewerApp()
}
