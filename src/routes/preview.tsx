export { LocalPreviewRoute as default } from '@/features/files/devPreview/LocalPreviewRoute'
