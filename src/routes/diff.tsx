export { DiffRoute as default } from '@/features/files/changes/DiffRoute'
