export { CustomizeScreen as default } from '@/features/settings/CustomizeScreen'
