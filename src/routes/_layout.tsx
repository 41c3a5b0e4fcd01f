export { AppFault as ErrorBoundary } from '@/features/shell/AppFault'
export { RootLayout as default } from '@/features/shell/RootLayout'
