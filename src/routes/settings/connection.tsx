export { AboutConnectionScreen as default } from '@/features/settings/AboutConnectionScreen'
