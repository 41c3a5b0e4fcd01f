export { SpaceItemRoute as default } from '@/features/space/viewer/SpaceItemViewer'
