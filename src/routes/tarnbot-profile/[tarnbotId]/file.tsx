export { TarnbotFileScreen as default } from '@/features/tarnbots/profile/TarnbotFileScreen'
