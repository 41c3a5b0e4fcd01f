// The address of the gallery. A release build leaves the gallery out and answers like any unknown address.
import type { ComponentType } from 'react'
import { NotFoundScreen } from '@/features/shell/NotFoundScreen'

export const GalleryRoute: ComponentType =
  __DEV__ || process.env.EXPO_PUBLIC_TARN_GALLERY
    ? (require('./GalleryScreen') as typeof import('./GalleryScreen')).GalleryScreen
    : NotFoundScreen
