export { ComponentGalleryRoute as default } from '@/features/gallery/ComponentGalleryRoute'
