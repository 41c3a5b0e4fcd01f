export { ImagesRoute as default } from '@/features/media/images/ImagesRoute'
