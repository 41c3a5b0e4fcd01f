// Finds the text of a QR code in what the camera sees, and in photos.
package app.tarn.qrscanner

import android.content.Context
import android.net.Uri
import com.google.mlkit.vision.barcode.BarcodeScanner
import com.google.mlkit.vision.barcode.BarcodeScannerOptions
import com.google.mlkit.vision.barcode.BarcodeScanning
import com.google.mlkit.vision.barcode.common.Barcode
import com.google.mlkit.vision.common.InputImage
import java.io.IOException

fun codeReader(): BarcodeScanner =
  BarcodeScanning.getClient(
    BarcodeScannerOptions.Builder().setBarcodeFormats(Barcode.FORMAT_QR_CODE).build()
  )

fun List<Barcode>.text(): String? = firstNotNullOfOrNull { code -> code.rawValue?.ifBlank { null } }

/** `done` gets null when there is no code in the photo, or no photo. */
fun BarcodeScanner.readPhoto(context: Context, photo: Uri, done: (String?) -> Unit) {
  val image = try {
    InputImage.fromFilePath(context, photo)
  } catch (unreadable: IOException) {
    return done(null)
  }
  process(image)
    .addOnSuccessListener { codes -> done(codes.text()) }
    .addOnFailureListener { done(null) }
}
