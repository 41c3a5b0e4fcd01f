export { FileRoute as default } from '@/features/files/FileRoute'
