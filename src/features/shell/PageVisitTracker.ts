// Informs `guardNavigation` each time the user comes to another page. Rendered once for the whole workspace.
import { useGlobalSearchParams, usePathname } from 'expo-router'
import { useLayoutEffect } from 'react'
import { markPageChanged } from '@/ui/navigation/navigateIfStillOnPage'
import { EMPTY_ONE_TIME_CHAT_PARAMS } from './chatNavigation'

export function PageVisitTracker(): null {
  // Ignore the title and the parameters that are read only once. They can change while the user stays on the same page.
  const params = { ...useGlobalSearchParams(), ...EMPTY_ONE_TIME_CHAT_PARAMS, title: undefined }
  const pageKey = JSON.stringify([usePathname(), params])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each address is a different page
  useLayoutEffect(markPageChanged, [pageKey])
  return null
}
