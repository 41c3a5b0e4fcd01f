// The address of the gallery. A release build leaves the gallery out and answers like any unknown address.
import type { ComponentType } from 'react'
import { NotFoundScreen } from '@/features/shell/NotFoundScreen'

export const ComponentGalleryRoute: ComponentType =
  __DEV__ || process.env.EXPO_PUBLIC_TARN_GALLERY
    ? (require('./ComponentGalleryScreen') as typeof import('./ComponentGalleryScreen'))
        .ComponentGalleryScreen
    : NotFoundScreen
