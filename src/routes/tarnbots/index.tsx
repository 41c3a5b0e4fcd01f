export { TarnbotsScreen as default } from '@/features/tarnbots/list/TarnbotsScreen'
