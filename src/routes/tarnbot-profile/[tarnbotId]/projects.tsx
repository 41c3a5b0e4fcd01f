export { TarnbotProjectsScreen as default } from '@/features/tarnbots/profile/TarnbotProjectsScreen'
