export { TarnbotComputerScreen as default } from '@/features/tarnbots/profile/TarnbotComputerScreen'
