export { FilesRoute as default } from '@/features/files/browser/FilesRoute'
