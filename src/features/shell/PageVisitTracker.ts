// Tells `fromHere` of each page that the user comes to. Stands once, beside them all.
import { useGlobalSearchParams, usePathname } from 'expo-router'
import { useLayoutEffect } from 'react'
import { cancelGuardedNavigation } from '@/ui/navigation/guardNavigation'
import { CLEARED_ONE_TIME_CHAT_PARAMS } from './navigate'

export function PageVisitTracker(): null {
  // Wishes are taken out of the address, and titles put into it, while the user stays where he is.
  const params = { ...useGlobalSearchParams(), ...CLEARED_ONE_TIME_CHAT_PARAMS, title: undefined }
  const pageKey = JSON.stringify([usePathname(), params])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each address is another page
  useLayoutEffect(cancelGuardedNavigation, [pageKey])
  return null
}
