// The route for all images and videos that were made on the computer.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use } from 'react'
import { openNewChat } from '@/features/shell/chatNavigation'
import { useT } from '@/i18n'
import { tabPageHeaderOptions } from '@/ui/settings/androidBackHeader'
import { space } from '@/ui/theme/theme'
import { ImagesGallery } from './ImagesGallery'

export function ImagesRoute() {
  const title = useT()('Images')
  // Without a header to provide its height the context is undefined, and the gallery then starts
  // `space.md` from the top. Under a header of 56, it starts at 56 plus `space.md`, so its first
  // row isn't covered.
  const top = (use(HeaderHeightContext) ?? 0) + space.md
  return (
    <>
      <Stack.Screen options={{ title, ...tabPageHeaderOptions(title) }} />
      <ImagesGallery top={top} onCreateNew={() => openNewChat({ createImage: '1' })} />
    </>
  )
}
