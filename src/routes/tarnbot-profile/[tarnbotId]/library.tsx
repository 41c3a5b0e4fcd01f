export { TarnbotLibraryScreen as default } from '@/features/tarnbots/profile/TarnbotLibraryScreen'
