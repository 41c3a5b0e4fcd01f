// Tells `fromHere` of each page that the user comes to. Stands once, beside them all.
import { useGlobalSearchParams, usePathname } from 'expo-router'
import { useLayoutEffect } from 'react'
import { beginVisit } from '@/ui/navigation/fromHere'
import { ONE_SHOT } from './navigate'

export function VisitWatch(): null {
  // Wishes are taken out of the address, and titles put into it, while the user stays where he is.
  const params = { ...useGlobalSearchParams(), ...ONE_SHOT, title: undefined }
  const address = JSON.stringify([usePathname(), params])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each address is another page
  useLayoutEffect(beginVisit, [address])
  return null
}
