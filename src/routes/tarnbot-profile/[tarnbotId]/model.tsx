export { TarnbotModelScreen as default } from '@/features/tarnbots/profile/TarnbotModelScreens'
