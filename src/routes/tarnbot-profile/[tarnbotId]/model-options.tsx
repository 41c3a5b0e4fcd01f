export { TarnbotModelOptionsScreen as default } from '@/features/tarnbots/profile/TarnbotModelScreens'
