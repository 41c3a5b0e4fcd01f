export { NewTarnbotScreen as default } from '@/features/tarnbots/wizard/NewTarnbotScreen'
