export { DocumentRoute as default } from '@/features/files/DocumentScreen'
