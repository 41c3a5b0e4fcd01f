export { UsageScreen as default } from '@/features/settings/UsageScreen'
