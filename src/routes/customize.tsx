export { CustomizeAppScreen as default } from '@/features/settings/CustomizeAppScreen'
