export { TarnbotMemoryScreen as default } from '@/features/tarnbots/profile/TarnbotMemoryScreen'
