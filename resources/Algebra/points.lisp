; Nothing is answered that numbers speak against: expressions are evaluated at points, apart from maxima's rules.
(in-package :maxima)

; The value of a variable at a point is a property of its symbol.
(defmacro with-value ((variable value) &body body)
  (let ((former (gensym)) (symbol (gensym)))
    `(let* ((,symbol ,variable) (,former (get ,symbol 'point)))
       (unwind-protect (progn (setf (get ,symbol 'point) ,value) ,@body)
         (setf (get ,symbol 'point) ,former)))))

(defun at-values (variables values function)
  (let ((former (mapcar (lambda (v) (get v 'point)) variables)))
    (flet ((put (values) (loop for v in variables for value in values do (setf (get v 'point) value))))
      (unwind-protect (progn (put values) (funcall function)) (put former)))))

(defun no-value (&optional size) (throw 'no-value size)) ; which may be beyond all numbers

(defun is-finite (number)
  (and (numberp number)
       (if (complexp number)
           (and (is-finite (realpart number)) (is-finite (imagpart number)))
           (< (abs number) 1d300))))

; A number, perhaps a complex one, or nil.
(defun number-at (expression) (let ((value (calculated expression))) (and (is-finite value) value)))
(defun calculated (expression) (catch 'no-value (ignore-errors (calculate expression)))) ; also one beyond all numbers

(defun real-at (expression &optional (value (number-at expression)))
  (and value
       (or (<= (abs (imagpart value)) (* 1d-9 (abs value))) (<= (abs (imagpart value)) (* 1d-13 (magnitude-of expression))))
       (realpart value)))

; The same for solutions, where a part is often next to nothing beside its own parts: in doubles 1 - sqrt(1 - 10^-17) is 0.
(defun sure-number-at (expression)
  (let ((value (number-at expression)))
    (if (and value (or (loses-digits expression) (< 0 (abs (imagpart value)) (* 1d-9 (abs value)))))
        (let ((sure (sure-decimals (with-points expression) 16)))
          (fpprec1 nil 16)
          (if (complexp sure) sure (number-at (attempt ($float sure)))))
        value)))
(defun loses-digits (e &optional (share 1d-3))
  (and (consp e)
       (or (let ((value (number-at e))) (and value (< (abs value) (* share (magnitude-of e))))) ; 1000! is just too large
           (some (lambda (part) (loses-digits part share)) (cdr e)))))
; Far out, where 1 + 1/x takes many digits.
(defun long-number-at (e) (and (number-at e) (number-at (attempt ($float (with-many-digits e (points-of e) 200))))))
; Where doubles have lost it, to the last digit.
(defun fraction-in (bigfloat) (* (cadr bigfloat) (expt 2 (- (caddr bigfloat) (caddar bigfloat)))))
(defun fraction-at (e &optional (digits 100))
  (let ((value (with-many-digits e (points-of e) digits))) (cond ((is-rational value) (fraction-from value)) ((is-call value 'bigfloat) (fraction-in value)))))
; Other than 1 + 10^-10 I, and than 10^-400 I, of which doubles leave 0.
(defun sure-real-at (expression &aux (value (sure-number-at expression)))
  (cond ((is-special expression) (real-at expression value))
        ((and value (zerop (imagpart value)) (not (and (is-lost expression value) (involves expression '$%i)))) (realpart value))))
; Also of e^-1000, which no double holds, and of 1 - sqrt(1 - 10^-17). Where 100 digits are lost, it is 0.
(defun sure-sign (e &aux (value (real-at e)) (size (magnitude-of e)))
  (let ((long (and (or (null value) (zerop value) (loses-digits e)) (not (is-special e)) (with-many-digits e (points-of e)))))
    (cond ((is-call long 'bigfloat)
           (let ((bits (if (< 0 size 1d300) (log size 2) (bits-of-terms e)))) (if (and bits (< (caddr long) (- bits 260))) 0 (signum (cadr long)))))
          (value (if (<= (abs value) (* 1d-12 size)) 0 (round (signum value)))))))
; How large the largest term of a sum is, also where no double holds it.
(defun bits-of-terms (e &aux (sizes (mapcar (lambda (term) (size-in-bits (with-many-digits term (points-of term)))) (terms-in e))))
  (and (notany 'null sizes) (reduce 'max sizes)))
(defun with-points (e) (sublis (points-of e) e))
; What its letters are there, also those for any number.
(defun points-of (e)
  (loop for letter in (cdr ($listofvars e))
        when (or (is-variable letter) (index-of-constant letter)) collect (cons letter (fraction-of (calculate letter)))))

; How large the parts are of which a value comes: what is small beside that may be nothing but lost digits. No number
; is small by itself, since atoms and stars are measured in the same units.
(defun magnitude-of (e)
  (flet ((size () (abs (or (number-at e) 0d0))))
    (cond ((or (atom e) (is-call e 'rat)) (size))
          ((is-call e 'mplus) (let ((sum 0d0)) (dolist (term (cdr e) sum) (incf sum (magnitude-of term)))))
          ((is-call e 'mtimes) (let ((product 1d0)) (dolist (factor (cdr e) product) (setq product (* product (magnitude-of factor))))))
          ((is-call e 'mabs) (magnitude-of (cadr e)))
          ((is-call e '%erfc '%gamma 'mfactorial) (size)) ; never 0, and e^729 erfc(27) is a number like others
          ((not (is-call e 'mexpt)) (max 1d0 (size)))
          ((not (is-rational (caddr e))) ; (1 - x)^m is 0 at 1, and not too small for a number as e^-x is far out
           (* (if (equalp (number-at (cadr e)) 0) (magnitude-of (cadr e)) (size)) (max 1d0 (magnitude-of (caddr e)))))
          ((> (fraction-from (caddr e)) 0) (or (ignore-errors (expt (magnitude-of (cadr e)) (fraction-from (caddr e)))) 0d0))
          (t (size)))))

; Lisp's own fail where their values are too large: 1/cosh(1000) is 0.
(defun large-sinh (x) (if (> (abs (realpart x)) 700) (/ (- (exp x) (exp (- x))) 2) (cl:sinh x)))
(defun large-cosh (x) (if (> (abs (realpart x)) 700) (/ (+ (exp x) (exp (- x))) 2) (cl:cosh x)))
(defun large-tanh (x) (if (> (abs (realpart x)) 20) (signum (realpart x)) (cl:tanh x)))
(defvar *calculations*
  '((%sin . sin) (%cos . cos) (%tan . cl:tan) (%log . log) (%asin . cl:asin) (%acos . cl:acos) (%atan . cl:atan)
    (%sinh . large-sinh) (%cosh . large-cosh) (%tanh . large-tanh) (%asinh . cl:asinh) (%acosh . cl:acosh) (%atanh . cl:atanh)
    (mabs . abs)))
(dolist (row *calculations*) (setf (get (car row) 'calculation) (cdr row)))
; 1/tan(x), and arctan(1/x).
(loop for (operator other) in '((%cot cl:tan) (%sec cos) (%csc sin) (%coth large-tanh) (%sech large-cosh) (%csch large-sinh))
      do (let ((other other)) (setf (get operator 'calculation) (lambda (x) (/ 1 (funcall other x))))))
(loop for (operator other) in '((%acot cl:atan) (%asec cl:acos) (%acsc cl:asin) (%acoth cl:atanh))
      do (let ((other other)) (setf (get operator 'calculation) (lambda (x) (funcall other (/ 1 x))))))

(defun calculate (e)
  (cond ((floatp e) e)
        ((integerp e) (float e 1d0))
        ((null e) (no-value))
        ((symbolp e)
         (or (get e 'point)
             (case e
               ($%pi pi-number) ($%e e-number) ($%i #c(0d0 1d0)) ($%gamma 0.5772156649015329d0)
               (t (if (is-open-constant e) (float (+ 2 (mod (index-of-constant e) 5)) 1d0) (no-value)))))) ; any number, so a whole one will do
        ((atom e) (no-value))
        (t (let ((operator (caar e)))
             (case operator
               (mplus (let ((sum 0d0)) (dolist (term (cdr e) sum) (setq sum (+ sum (calculate term))))))
               (mtimes (calculate-product (cdr e)))
               (mexpt (calculate-power (cadr e) (caddr e)))
               (rat (if (typep (cadr e) 'fixnum) (/ (float (cadr e) 1d0) (caddr e))
                        (float (/ (cadr e) (caddr e)) 1d0))) ; either may be too long for a double
               (bigfloat (let ((x ($float e))) (if (floatp x) x (no-value))))
               (t (let ((function (get operator 'calculation)))
                    (cond ((and (eq operator '%log) (log-of-long (cadr e))))
                          (function
                           (let ((x (calculate (cadr e))))
                             (when (and (eq operator '%log) (zerop x)) (no-value))
                             (when (and (member operator '(%log %asinh %acosh)) (not (is-finite x))) (no-value x)) ; 1/ln(e^1000 + 1) is not 0
                             (funcall function x)))
                          (t (calculate-other e))))))))))
; No double holds 10^400, but its logarithm.
(defun log-of-long (e)
  (when (is-rational e)
    (let* ((fraction (fraction-from e)) (top (integer-length (numerator fraction))) (bottom (integer-length (denominator fraction))) (bits (- top bottom)))
      (when (and (> (max top bottom) 990) (> fraction 0)) (+ (* bits (log 2d0)) (log (float (/ fraction (expt 2 bits)) 1d0)))))))
(defconstant pi-number 3.141592653589793d0)
(defconstant e-number 2.718281828459045d0)

; Of 2^n 3^-n and 100^n/n! neither factor is a number where n is large: their exponents are added first.
(defun calculate-product (factors)
  (multiple-value-bind (product exponent) (product-and-exponent factors) (if (eql exponent 0) product (* product (exponential exponent)))))
(defun product-and-exponent (factors)
  (let ((product 1d0) (exponent 0))
    (dolist (factor factors (values product exponent))
      (let ((more (exponent-in factor)))
        (if more (incf exponent more) (setq product (* product (calculate factor))))))))
(defun exponent-in (factor)
  (if (is-call factor 'mexpt)
      (let ((base (cadr factor)) (power (caddr factor)))
        (cond ((eq base '$%e) (calculate power))
              ((is-call base 'mfactorial) (let ((size (exponent-in base))) (and size (* (calculate power) size))))
              ((not (is-rational power)) (let ((x (calculate base))) (and (not (zerop x)) (* (calculate power) (log x)))))))
      (and (is-call factor 'mfactorial) (let ((n (real-argument (cadr factor)))) (and (> n 50) (log-of-factorial n))))))
; After Stirling.
(defun log-of-factorial (n)
  (+ (* n (- (log n) 1)) (/ (log (* 2 pi-number n)) 2) (/ 1 12 n) (/ -1 360 (expt n 3)) (/ 1 1260 (expt n 5))))

(defun is-beyond-numbers (e) (and (is-call e 'mfactorial '%gamma) (> (realpart (calculate (cadr e))) 171)))
(defun calculate-power (base exponent)
  (cond ((and (is-beyond-numbers base) (is-rational exponent) (< (fraction-from exponent) 0)) 0d0) ; 1/200!
        ((integerp exponent)
         (let ((x (calculate base)))
           (when (and (zerop x) (<= exponent 0)) (no-value))
           (if (> (abs exponent) 1000) (exp (* exponent (log x))) (expt x exponent))))
        ((eq base '$%e) (exponential (calculate exponent)))
        ; (n/2^n)^(1/n) is a number also where n/2^n is too small for one.
        (t (multiple-value-bind (x size) (if (is-call base 'mtimes) (product-and-exponent (cdr base)) (values (calculate base) 0))
             (when (complexp size) (setq x (* x (exp size)) size 0))
             (when (is-below-0-by-lost-digits x base) (setq x 0d0))
             (let ((power (calculate exponent)))
               (cond ((and (realp x) (< x 0) (realp power) (= (* 2 power) (fround (* 2 power)))) ; arctan(1/sqrt(-1/4)) jumps beside it
                      (* (exponential (* power (+ (log (- x)) size))) (expt #c(0 1) (mod (round (* 2 power)) 4))))
                     ((not (zerop x)) (exponential (* power (+ (log x) size))))
                     ((> (realpart power) 0) 0d0)
                     (t (no-value))))))))

; So that sqrt(x^2 - 2 x + 1) is real also beside 1.
(defun is-below-0-by-lost-digits (x e)
  (and (is-call e 'mplus) (realp x) (< x 0) (<= (- x) (* 1d-15 (reduce '+ (cdr e) :key (lambda (term) (abs (calculate term))))))))

; After so many turns no digit of an angle is left.
(defun exponential (x) (if (> (abs (imagpart x)) 1d10) (no-value) (exp x)))

(defun real-argument (e) (let ((x (calculate e))) (if (< (abs (imagpart x)) 1d-12) (realpart x) (no-value))))

; Steps lie at whole and half numbers, where lost digits would decide: in numbers 100 5^-2 is a little less than 4.
(defun argument-of-steps (e)
  (let* ((x (real-argument e)) (step (/ (fround (* 2 x)) 2)))
    (if (<= (abs (- x step)) (* 1d-14 (abs x))) step x)))

(defun calculate-other (e)
  (case (caar e)
    (($realpart %realpart) (realpart (calculate (cadr e))))
    (($imagpart %imagpart) (imagpart (calculate (cadr e))))
    (($conjugate %conjugate) (conjugate (calculate (cadr e))))
    (($carg %carg) (phase (calculate (cadr e))))
    ((%atan2 $atan2) (cl:atan (real-argument (cadr e)) (real-argument (caddr e))))
    ((%signum) (let ((x (real-argument (cadr e)))) (cond ((plusp x) 1d0) ((minusp x) -1d0) (t 0d0))))
    (($floor %floor) (ffloor (argument-of-steps (cadr e))))
    (($ceiling %ceiling) (fceiling (argument-of-steps (cadr e))))
    (($round %round) (nearest-whole (argument-of-steps (cadr e))))
    (($min %min) (reduce 'min (mapcar 'real-argument (cdr e))))
    (($max %max) (reduce 'max (mapcar 'real-argument (cdr e))))
    ((mfactorial %gamma) (if (is-beyond-numbers e) (no-value) (calculate-special e)))
    ((%erf %erfc %erfi) ; maxima tries for long before it sees that erf(1000 I) is beyond all numbers
     (let* ((x (calculate (cadr e))) (height (- (abs (imagpart x)) (abs (realpart x)))))
       (if (> (if (eq (caar e) '%erfi) (- height) height) 27) (no-value) (calculate-special e))))
    (%binomial (calculate-binomial (real-argument (cadr e)) (real-argument (caddr e)) e))
    (piecewise (calculate (piece-here e)))
    ((%integrate %derivative %limit %at %sum %product mlist $matrix mequal) (no-value))
    (t (if (get (caar e) 'function-name) (no-value) (calculate-special e)))))

; A corner without a slope is no gap in the numbers around it.
(defun piece-here (e &aux (piece (find-if (lambda (piece) (and (not (eq (cadr piece) '$und)) (holds (caddr piece) 'no-value))) (cdadr e))))
  (if piece (cadr piece) (or (caddr e) 0)))

; Maxima's own has no digit left of binomial(1/2, 1100). Above n, where n - k is negative, that of n and k is one of k - n - 1 and k.
(defun calculate-binomial (n k e)
  (flet ((part (x power) (list '(mexpt) (list '(mfactorial) x) power)))
    (cond ((or (< k 1000) (/= k (fround k)) (= n (fround n))) (calculate-special e))
          ((> n k) (calculate-product (list (part n 1) (part k -1) (part (- n k) -1))))
          (t (calculate-product (list (if (evenp (round k)) 1 -1) (part (- k n 1) 1) (part k -1) (part (- -1 n) -1)))))))

; Special functions know their own numbers.
(defun calculate-special (e)
  (let* ((arguments (mapcar (lambda (part) (if (is-index part) part (maxima-number (calculate part)))) (cdr e)))
         (value (let (($numer t) ($float t)) (attempt (simplifya (cons (list (caar e)) arguments) nil)))))
    (when (or (null value) (is-call value (caar e))) (no-value))
    (let ((real ($realpart value)) (imaginary ($imagpart value)))
      (if (and (realp real) (realp imaginary))
          (if (zerop imaginary) (float real 1d0) (complex (float real 1d0) (float imaginary 1d0)))
          (no-value)))))
; Functions know whole numbers best, but some go through all up to them.
(defun maxima-number (x)
  (cond ((complexp x) (if (zerop (imagpart x)) (maxima-number (realpart x)) (plus (realpart x) (times '$%i (imagpart x)))))
        ((= x (fround x)) (if (<= (abs x) 1d5) (round x) x))
        (t x)))

; The letters of an expression.
(defun variables-in (expression &optional found)
  (cond ((is-variable expression) (adjoin expression found))
        ((atom expression) found)
        (t (dolist (part (cdr expression) found) (setq found (variables-in part found))))))
(defun other-letters (x &rest expressions) (remove x (variables-in (make-list-of expressions))))
(defun need-no-others (expression known)
  (let ((others (set-difference (variables-in expression) known))) (when others (refuse "unset" (from-maxima (car others))))))

; Points at which letters have values: the same ones each time, and such that the assumptions hold.
(defvar *seed* 1)
(defun next-random () (setq *seed* (mod (+ (* *seed* 1103515245) 12345) 2147483648)) (/ *seed* 2147483648d0))

(defun holds (fact &optional (where-unknown (constantly t)))
  (cond ((atom fact) fact)
        ((eq (caar fact) 'mand) (every (lambda (part) (holds part where-unknown)) (cdr fact)))
        ((eq (caar fact) 'mor) (some (lambda (part) (holds part where-unknown)) (cdr fact)))
        (t (let ((a (real-at (cadr fact))) (b (real-at (caddr fact))))
             (unless (and a b) (setq a (real-at (difference (cadr fact) (caddr fact))) b (and a 0))) ; a + x > a where x > 0
             (when (and a b (is-near a b 1d-14)) (setq a b)) ; w (2 pi/w) may be a little less than 2 pi
             (if (and a b)
                 (case (caar fact)
                   (mgreaterp (> a b)) (mgeqp (>= a b)) (mlessp (< a b)) (mleqp (<= a b)) (mequal (= a b)) (mnotequal (/= a b)) (t t))
                 (funcall where-unknown))))))

; What the facts let a letter lie above (t) and below (nil): n/2 - 1 > 0 is n > 2.
(defun ends-in (facts x)
  (loop for fact in facts
        when (and (is-call fact 'mgreaterp 'mgeqp 'mlessp 'mleqp) (involves fact x) (null (turns-in fact))) ; x/|x| < x has the slope of a line
        append (let* ((distance (difference (cadr fact) (caddr fact))) (slope (attempted '$diff distance x))
                      (rise (and slope (freeof x slope) (real-at slope))))
                 (and rise (/= rise 0)
                      (list (cons (eq (> rise 0) (consp (is-call fact 'mgreaterp 'mgeqp))) (divided (maxima-substitute 0 x distance) (difference slope))))))))
; Between which numbers that is. With a < b it lies above the value that a has now.
(defun numbers-between (ends &aux (low nil) (high nil))
  (loop for (is-low . end) in ends for at = (real-at end)
        do (cond ((null at)) (is-low (setq low (max at (or low at)))) (t (setq high (min at (or high at))))))
  (list low high))
(defun given-ends (x facts) (numbers-between (ends-in facts x)))
; The number itself, or one between the ends, with the same sign where that can be: with a > b, a may be negative, too. Of those
; between 0 and 1 any may tell: sqrt((3 a - b)^2) is no 3 a - b.
(defun put-between (x low high)
  (flet ((between (low high) (+ low (* (- high low) (next-random)))))
    (cond ((and low high (not (< low 0 high))) (between low high))
          ((and (or (null low) (> x low)) (or (null high) (< x high))) x)
          ((and low high) (between low high))
          (low (if (< low 0) (between low 0) (+ low (* (max 1 (/ low 10)) (- (abs x) 0.3d0)))))
          (t (if (> high 0) (between 0 high) (+ high (* (max 1 (/ (- high) 10)) (- 0.3d0 (abs x)))))))))

; With a > b and b > c, a lies above c: b needs a value, too, unless it has one already.
(defun with-bound-letters (letters)
  (let ((more (loop for fact in *assumptions* when (some (lambda (letter) (involves fact letter)) letters)
                    append (remove-if (lambda (letter) (or (member letter letters) (get letter 'point))) (variables-in fact)))))
    (if more (with-bound-letters (append letters (remove-duplicates more))) letters)))
; Calls the function at some points. Positive ones come first: letters mostly stand for quantities. Then up to five letters have
; all signs beside each other: sqrt(a b c d) is sqrt(a) sqrt(b c d) but where both a and b c d are negative. All others are by chance, as
; also where the assumptions hold for no positive ones. What is said to be a whole number is one.
; What grows from end to end, as x + y - 100 does where both lie between 49 and 200, has all its signs right beside the ends.
(defun at-points (letters count function &optional only-positive with-ends &aux (variables (with-bound-letters letters)))
  (let* ((*seed* 4711) (tries 0) (done 0)
         (half (ceiling count 2)) (patterns (1- (expt 2 (min 5 (length variables)))))
         (count (if (or only-positive (< count 8)) count (max count (+ half patterns))))
         (are-whole (mapcar (lambda (v) (attempted '$featurep v '$integer)) variables))
         (ends (mapcar (lambda (v) (ends-in *assumptions* v)) variables)))
    (flet ((is-positive (i)
             (cond ((>= tries (+ done 10)) (< (next-random) 0.5d0))
                   ((or only-positive (< done half)))
                   ((nthcdr 5 variables) (< (next-random) 0.5d0))
                   (t (not (logbitp i (1+ (mod (- tries 1 half) patterns)))))))
           (at (value-for function)
             (at-values variables (mapcar (constantly nil) variables) ; where a + b > 0, b lies above -a, and a anywhere
               (lambda ()
                 (loop for v in variables for is-whole in are-whole for own in ends for i from 0
                       do (let ((value (apply value-for i is-whole (numbers-between own)))) (setf (get v 'point) (if is-whole (fround value) value))))
                 (funcall function)))))
      (loop while (and (< done count) (< tries (* 20 count)))
            do (incf tries)
               (at (lambda (i is-whole low high)
                     (let ((size (if is-whole (ffloor (+ 1 (* 6 (next-random)))) (+ 0.3d0 (* 1.9d0 (next-random))))))
                       (put-between (* size (if (is-positive i) 1 -1)) low high)))
                   (lambda ()
                     (when (or (every 'holds *assumptions*) (> tries (* 10 count)))
                       (incf done)
                       (funcall function)))))
      (when (and with-ends (some 'identity ends))
        (dotimes (corner (expt 2 (min 5 (length variables))))
          (at (lambda (i is-whole low high) (declare (ignore is-whole)) (next-to-end low high (logbitp i corner)))
              (lambda () (when (every 'holds *assumptions*) (funcall function)))))))))
; Without ends, any number.
(defun next-to-end (low high is-low &aux (distance (* 1d-6 (if (and low high) (- high low) (max 1 (abs (or low high 0)))))))
  (cond ((and low (or is-low (null high))) (+ low distance)) (high (- high distance)) (is-low -1d0) (t 1d0)))

; Whether all that it is told is true, as far as that is known, and something is.
(defmacro if-always (tell &body body)
  `(let ((is-told nil))
     (and (block untrue (flet ((,tell (answer) (case answer ((t) (setq is-told t)) ((nil) (return-from untrue nil))))) ,@body) t)
          is-told)))

; Of those where a > b few have an a between -1 and 1, or two negative letters, for which 2 a - b may be negative, too.
(defun enough-points () (if *assumptions* 60 8))

; Also where some of the letters are small or large beside the others.
(defun at-all-sizes (letters function &key only-positive (times 6) (size (lambda () (nth (floor (* 3 (next-random))) '(1d-15 1 1d15))))
                     &aux (letters (with-bound-letters letters))) ; with b > a, a is large where b is
  (at-points letters (if letters 8 1)
    (lambda ()
      (funcall function)
      (when letters
        (loop repeat times
              do (in-other-sizes letters size function))))
    only-positive))
(defun small-or-large () (nth (floor (* 6 (next-random))) '(1d-15 1/4 1/2 2 4 1d15)))
; sqrt(1 - 8 z^2) is real for z = 1/10.
(defun at-usual-sizes (letters function &rest options)
  (apply 'at-all-sizes letters function :size (lambda () (expt 10 (- (* 2 (next-random)) 1))) options))
; What has one sign wherever its letters have values, as cos(arctan(a)/2) does.
(defun lasting-sign (e &aux (letters (variables-in e)) (signs nil))
  (flet ((look () (let ((value (real-at e))) (pushnew (and value (if (zerop value) (sure-sign e) (round (signum value)))) signs)))) ; e^(-10^-30) - 1 is below 0
    (at-all-sizes letters #'look :size 'small-or-large :times 12)
    (when (and *assumptions* (null (cdr signs))) (at-points letters (enough-points) #'look nil t)))
  (and (null (cdr signs)) (car signs)))

; Calls the function where these letters are four times as large: what holds from 0 to 1 may have jumped before 4.
(defun some-turns-away (letters function &optional (times 4)) (in-other-sizes letters (constantly times) function))
(defun in-other-sizes (letters size function)
  (at-values letters (mapcar (lambda (v) (* (funcall size) (get v 'point))) letters) (lambda () (when (every 'holds *assumptions*) (funcall function)))))

(defun is-near (a b &optional (tolerance 1d-7) (size 0d0)) (<= (abs (- a b)) (* tolerance (max size (abs a) (abs b)))))

; Whether two expressions have the same values: yes, no, or nil where there are none. At points where both have one.
; Where doubles differ, they may have lost their digits, or not show how 1 + 10^-10 |x| differs from 1 + 10^-10 x: more
; digits tell. Special functions have no more, and the tolerance is theirs.
(defun compare-values (a b &key only-positive (tolerance 1d-7) &aux (both (list '(mlist) a b)) (variables (variables-in both))
                                                                   (sizes (and (can-jump both) (list* 4 100 1/100 (sizes-of-numbers both)))))
  (let ((same 0) (other 0) (has-more-digits (not (is-special both))))
    (flet ((is-same (x y)
             ; Next to e^200, of which 100 digits leave little, two doubles may be equal by chance.
             (let* ((distance (abs (- x y))) (size (max (magnitude-of a) (magnitude-of b)))
                    (is-close (or (is-near x y tolerance) (<= distance (* 1d-13 size))))
                    (answer (if has-more-digits (in-many-digits a b (points-of both) (max distance (* 1d-80 size))) 'unknown)))
               (when (eq answer 'unknown) (setq has-more-digits nil answer is-close))
               answer)))
      (flet ((look ()
               (let ((x (number-at a)) (y (number-at b)))
                 (when (and x y)
                   (if (or (is-near x y 1d-12) (and (= other 0) (is-same x y))) (incf same) (incf other))))))
        (at-points variables (if sizes (enough-points) 8)
          (lambda ()
            (look)
            (dolist (times sizes)
              (some-turns-away variables #'look times)
              (when (cdr variables) (in-other-sizes variables (lambda () (if (< (next-random) 0.5d0) times 1)) #'look))))
          only-positive (and sizes (not only-positive)))
        (when (and (= other 0) (has-several-roots both)) (at-usual-sizes variables #'look :times 8 :only-positive only-positive))))
    (cond ((> other 0) (values 'no (/ same (+ same other)))) ((> same 0) 'yes))))
; Beyond which sqrt((x + 1000)^2) and arctan(tan(x/1000)) have jumped.
(defun sizes-of-numbers (e)
  (remove-duplicates (loop for number in (numbers-in e) for size = (if (< 0 number 1) (/ number) number) when (< 5 size 1d100) append (list (* 2d0 size) (/ 0.5d0 size)))
                     :test (lambda (a b) (< 0.5d0 (/ a b) 2))))
(defun numbers-in (e)
  (cond ((is-rational e) (list (abs (fraction-from e)))) ((atom e) nil) (t (mapcan 'numbers-in (cdr e)))))
; sqrt((1 + sqrt(1 - a^2))/a) is a quotient of roots wherever a lies, but for -1 < a < 0, and sqrt(b) sqrt(a - 2 b) a single root but
; for a < 2 b < 0: few points would miss that.
(defun has-several-roots (e) (cdr (remove-duplicates (remove-if-not 'has-variables (radicands-in e)) :test 'alike1)))
; Whether more digits of it take long, or are not to be had.
(defun is-special (e)
  (flet ((has-digits (head) (or (get head 'calculation) (member head '(mplus mtimes mexpt rat bigfloat mequal mlist %signum %atan2 $atan2 $max $min $realpart %realpart
                                                                       $imagpart %imagpart $conjugate %conjugate $carg %carg)))))
    (parts-where (lambda (e) (not (has-digits (caar e)))) e)))
; Whether they are the same there: what doubles have lost is next to nothing then.
(defun in-many-digits (a b points distance)
  (let ((size (size-in-bits (with-many-digits (difference a b) points)))) (if size (< size (- (log distance 2) 60)) 'unknown)))
(defun with-many-digits (e points &optional (digits 100))
  (let (($fpprec digits))
    (fpprec1 nil digits)
    (unwind-protect (attempt (as-bigfloat (sublis (mapcar (lambda (point) (cons (car point) ($bfloat (cdr point)))) points) e)))
      (fpprec1 nil 16))))
(defun are-same (a b &rest options) (eq (apply 'compare-values a b options) 'yes))
; What may differ further out: arctan(tan(x/2)) is x/2 up to pi, ln(x/(3 - x)) is ln(x) - ln(3 - x) up to 3, and sqrt((x + 20)^2) x + 20 from -20 on.
(defun can-jump (e) (and (consp e) (or (is-call e '%atan '%asin '%acos '%log 'mabs '$max '$min) (is-radical e) (some 'can-jump (cdr e)))))

; How far the numbers that were found may be off: only the digits that are right are shown.
(defvar *doubt* 0d0)
(defun surely (value off) (incf *doubt* (abs off)) (values value t))
(defun in-sure-digits (number)
  (let* ((off (max *doubt* (* 1d-15 (abs number)))) (place (if (zerop off) 0 (ceiling (log (* 2 off) 10)))))
    (flet ((rounded (part) (read-from-string (format nil "~dd~d" (round (rational part) (expt 10 place)) place))))
      (maxima-number (if (complexp number) (complex (rounded (realpart number)) (rounded (imagpart number))) (rounded number))))))

; The value of an integral over a finite interval, whether it is sure, and how large it would be without signs, by which
; values are compared. Both ends may be singular: the points crowd there, the closer the more of x^-0.9 is still missing.
(defun sum-of-level (function a b step odd-only)
  (let ((half (/ (- b a) 2)) (sum 0d0) (size 0d0))
    (loop for k from (if odd-only 1 0) by (if odd-only 2 1)
          for s = (* k step) while (<= s 5.7d0)
          do (let* ((u (* 1.5707963267948966d0 (cl:sinh s))) (weight (/ (* 1.5707963267948966d0 (cl:cosh s)) (expt (cl:cosh u) 2)))
                    (distance (* half (/ (exp (- u)) (cl:cosh u)))) (former size))
               (flet ((gather (value)
                        ; Right beside an end there may be no number where the function has one: 0/0.
                        (cond (value (incf sum (* weight value)) (incf size (* weight (abs value))))
                              ((> distance (* 1d-9 half)) (throw 'no-integral nil)))))
                 (gather (funcall function (+ a distance) distance nil))
                 (unless (zerop k) (gather (funcall function (- b distance) nil distance))))
               (when (and (> s 3.3d0) (= size former)) (return))))
    (values (* half sum) (* half size))))
(defun integral-over (function a b)
  (catch 'no-integral
    (let ((step 0.5d0) (total 0d0) (total-size 0d0) (value nil) (former-change 1d0))
      (dotimes (level 7 (values value nil (* step total-size)))
        (multiple-value-bind (sum size) (sum-of-level function a b step (> level 0)) (incf total sum) (incf total-size size))
        (let* ((next (* step total)) (size (* step total-size)) (change (if (and value (> size 0)) (/ (abs (- next value)) size) 0d0)))
          ; The next level would have as many times the digits as this one has of those before, and at most twice.
          (when (and (> level 2) (<= change 1d-10))
            (surely next (if (< 1d-16 change former-change 1) (* size (expt change (min 2 (/ (log change) (log former-change))))) 0))
            (return (values next t size)))
          (setq former-change change value next step (if (< level 6) (/ step 2) step)))))))
