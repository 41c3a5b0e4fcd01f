export { ServicesScreen as default } from '@/features/settings/ServicesScreen'
