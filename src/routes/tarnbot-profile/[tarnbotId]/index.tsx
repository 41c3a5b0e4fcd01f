export { TarnbotProfileScreen as default } from '@/features/tarnbots/profile/TarnbotProfileScreen'
