export { ChangesRoute as default } from '@/features/files/changes/ChangesRoute'
