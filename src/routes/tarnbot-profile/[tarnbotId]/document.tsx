export { ProfileDocumentRoute as default } from '@/features/tarnbots/profile/ProfileDocumentRoute'
