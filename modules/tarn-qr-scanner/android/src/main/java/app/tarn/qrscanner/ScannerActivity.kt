// The screen of the QR scanner. It closes when a code is found, or when the user chooses to paste a link instead.
package app.tarn.qrscanner

import android.content.Intent
import android.graphics.Color
import android.net.Uri
import android.os.Bundle
import android.view.Gravity
import android.view.View
import android.view.ViewGroup.LayoutParams.MATCH_PARENT
import android.widget.Button
import android.widget.LinearLayout
import android.widget.TextView
import androidx.activity.ComponentActivity
import androidx.activity.result.PickVisualMediaRequest
import androidx.activity.result.contract.ActivityResultContracts.PickVisualMedia
import androidx.camera.core.ImageAnalysis
import androidx.camera.mlkit.vision.MlKitAnalyzer
import androidx.camera.view.CameraController
import androidx.camera.view.LifecycleCameraController
import androidx.camera.view.PreviewView
import androidx.core.content.ContextCompat
import java.util.concurrent.ExecutionException
import kotlin.concurrent.thread

class ScannerActivity : ComponentActivity() {
  private val reader = codeReader()
  private lateinit var notice: TextView

  private val photos = registerForActivityResult(PickVisualMedia()) { photo ->
    if (photo != null) read(photo)
  }

  override fun onCreate(savedInstanceState: Bundle?) {
    super.onCreate(savedInstanceState)
    notice = TextView(this)
    notice.text = label("hint")
    notice.gravity = Gravity.CENTER
    val space = (16 * resources.displayMetrics.density).toInt()
    notice.setPadding(space, space, space, space)
    val camera = openCamera()
    val preview = PreviewView(this)
    preview.controller = camera

    val screen = LinearLayout(this)
    screen.orientation = LinearLayout.VERTICAL
    screen.setBackgroundColor(Color.BLACK)
    // The window extends behind the phone's system bars.
    screen.fitsSystemWindows = true
    screen.addView(row(button("cancelLabel") { finish() }, torchButton(camera)))
    screen.addView(preview, LinearLayout.LayoutParams(MATCH_PARENT, 0, 1f))
    screen.addView(notice)
    screen.addView(row(button("galleryLabel") { pickPhoto() }, button("pasteLabel") { answer("paste") }))
    setContentView(screen)
  }

  override fun onDestroy() {
    super.onDestroy()
    reader.close()
  }

  private fun openCamera(): LifecycleCameraController {
    val main = ContextCompat.getMainExecutor(this)
    val camera = LifecycleCameraController(this)
    camera.setEnabledUseCases(CameraController.IMAGE_ANALYSIS)
    camera.setImageAnalysisAnalyzer(
      main,
      MlKitAnalyzer(listOf(reader), ImageAnalysis.COORDINATE_SYSTEM_ORIGINAL, main) { seen ->
        seen.getValue(reader)?.text()?.let { text -> answer("scanned", text) }
      }
    )
    val started = camera.initializationFuture
    started.addListener({
      try {
        started.get()
      } catch (failure: ExecutionException) {
        notice.text = label("cameraErrorLabel")
      }
    }, main)
    camera.bindToLifecycle(this)
    return camera
  }

  private fun pickPhoto() =
    photos.launch(PickVisualMediaRequest.Builder().setMediaType(PickVisualMedia.ImageOnly).build())

  private fun read(photo: Uri) {
    notice.text = label("scanningImageLabel")
    // Decoding a large photo takes a moment, and would block the screen.
    thread {
      reader.readPhoto(this, photo) { text ->
        runOnUiThread {
          if (text != null) answer("scanned", text) else notice.text = label("noQrInImageLabel")
        }
      }
    }
  }

  private fun answer(action: String, data: String? = null) {
    setResult(RESULT_OK, Intent().putExtra("action", action).putExtra("data", data))
    finish()
  }

  private fun label(name: String): String = intent.getStringExtra(name).orEmpty()

  private fun torchButton(camera: CameraController): Button {
    var lit = false
    return button("torchOffLabel") { torch ->
      lit = !lit
      camera.enableTorch(lit)
      torch.text = label(if (lit) "torchOnLabel" else "torchOffLabel")
    }
  }

  private fun button(name: String, press: (Button) -> Unit): Button {
    val button = Button(this, null, android.R.attr.borderlessButtonStyle)
    button.text = label(name)
    button.isAllCaps = false
    button.setOnClickListener { press(button) }
    return button
  }

  private fun row(vararg buttons: View): LinearLayout {
    val row = LinearLayout(this)
    row.gravity = Gravity.CENTER
    for (button in buttons) row.addView(button)
    return row
  }
}
