// The app's entry point.
import 'expo-router/entry'
