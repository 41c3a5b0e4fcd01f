// Where the app begins.
import 'expo-router/entry'
