export { ShownOnPhoneScreen as default } from '@/features/settings/ShownOnPhoneScreen'
