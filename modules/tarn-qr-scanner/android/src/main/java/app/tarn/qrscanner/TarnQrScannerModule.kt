// A QR scanner that can also read codes from photos.
package app.tarn.qrscanner

import android.content.Context
import android.content.Intent
import android.net.Uri
import expo.modules.kotlin.Promise
import expo.modules.kotlin.activityresult.AppContextActivityResultContract
import expo.modules.kotlin.activityresult.AppContextActivityResultLauncher
import expo.modules.kotlin.exception.Exceptions
import expo.modules.kotlin.functions.Coroutine
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

class TarnQrScannerModule : Module() {
  private lateinit var screen: AppContextActivityResultLauncher<HashMap<String, String>, Map<String, String?>>

  override fun definition() = ModuleDefinition {
    Name("TarnQrScanner")

    RegisterActivityContracts {
      screen = registerForActivityResult(ScannerContract())
    }

    AsyncFunction("launchScanner") Coroutine { labels: Map<String, String> ->
      screen.launch(HashMap(labels))
    }

    AsyncFunction("scanImageUri") { uri: String, promise: Promise ->
      val context = appContext.reactContext ?: throw Exceptions.ReactContextLost()
      val reader = codeReader()
      reader.readPhoto(context, Uri.parse(uri)) { text ->
        reader.close()
        promise.resolve(mapOf("found" to (text != null), "data" to text))
      }
    }
  }
}

/**
 * Passes each label to the scanner as an extra of the intent. Returns the user's action and, after a scan, the text of
 * the code.
 */
private class ScannerContract : AppContextActivityResultContract<HashMap<String, String>, Map<String, String?>> {
  override fun createIntent(context: Context, input: HashMap<String, String>): Intent {
    val intent = Intent(context, ScannerActivity::class.java)
    for ((name, text) in input) intent.putExtra(name, text)
    return intent
  }

  override fun parseResult(input: HashMap<String, String>, resultCode: Int, intent: Intent?): Map<String, String?> =
    mapOf(
      "action" to (intent?.getStringExtra("action") ?: "cancelled"),
      "data" to intent?.getStringExtra("data")
    )
}
