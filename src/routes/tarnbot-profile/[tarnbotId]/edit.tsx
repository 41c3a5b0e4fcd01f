export { EditTarnbotScreen as default } from '@/features/tarnbots/profile/EditTarnbotScreen'
