export { HubsScreen as default } from '@/features/hubs/list/HubsScreen'
