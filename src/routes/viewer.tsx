export { ViewerRoute as default } from '@/features/media/viewer/ImageViewer'
