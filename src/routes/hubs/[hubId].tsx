export { HubOverviewScreen as default } from '@/features/hubs/overview/HubOverviewScreen'
