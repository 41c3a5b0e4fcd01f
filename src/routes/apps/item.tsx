export { AppDetailScreen as default } from '@/features/apps/item/AppDetailScreen'
