export { AppsScreen as default } from '@/features/apps/list/AppsScreen'
