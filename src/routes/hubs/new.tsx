export { NewHubScreen as default } from '@/features/hubs/list/NewHubScreen'
