// Route of the component gallery. Release builds don't include the gallery and show the "not found" screen instead.
import type { ComponentType } from 'react'
import { NotFoundScreen } from '@/features/shell/NotFoundScreen'

export const ComponentGalleryRoute: ComponentType =
  __DEV__ || process.env.EXPO_PUBLIC_TARN_GALLERY
    ? (require('./ComponentGalleryScreen') as typeof import('./ComponentGalleryScreen'))
        .ComponentGalleryScreen
    : NotFoundScreen
