; Numbers, and formulas that are written otherwise.
(in-package :maxima)

(know-name '|T|)

; Products and powers. A matrix is a list of rows of the same length, and is multiplied as one.

(defun is-matrix (value)
  (and (is-list value) (is-list (cadr value))
       (let ((width (length (cadr value))))
         (every (lambda (row) (and (is-list row) (= (length row) width) (notany 'is-list (cdr row)))) (cdr value)))))
(defun is-vector (value) (and (is-list value) (cdr value) (loop for entry in (cdr value) never (is-list entry))))
; A column, as books have it, is a matrix, and a vector to what vectors are given to.
(defun is-column (value) (and (is-matrix value) (= (width-of value) 1) (> (height-of value) 1)))
(defun vector-of (value) (if (is-column value) (make-list-of (mapcar 'cadr (cdr value))) value))
(defun are-vectors (a b) (and (is-vector (vector-of a)) (is-vector (vector-of b))))
(defun matrix-of (value) (cons '($matrix simp) (cdr value)))
(defun width-of (matrix) (length (cdadr matrix)))
(defun height-of (matrix) (length (cdr matrix)))

(defun columns-of (rows) (loop for i from 0 below (length (car rows)) collect (mapcar (lambda (row) (nth i row)) rows)))

(defun dot (a b)
  (unless (and (is-list a) (is-list b)) (refuse "nolist"))
  (let ((rows (if (is-matrix a) (mapcar 'cdr (cdr a)) (list (cdr a))))
        (columns (if (is-matrix b) (columns-of (mapcar 'cdr (cdr b))) (list (cdr b)))))
    (unless (and (or (is-matrix a) (is-vector a)) (or (is-matrix b) (is-vector b))
                 (= (length (car rows)) (length (car columns))))
      (refuse "shapes"))
    (let ((entries (mapcar (lambda (row) (mapcar (lambda (column) (sum-of-all (mapcar 'times row column))) columns)) rows)))
      (cond ((and (is-matrix a) (is-matrix b)) (make-list-of (mapcar 'make-list-of entries)))
            ((is-matrix a) (make-list-of (mapcar 'car entries)))
            ((is-matrix b) (make-list-of (car entries)))
            (t (caar entries))))))

(define |Dot| (&rest factors)
  (reduce (lambda (a b) (if (are-vectors a b) (dot (vector-of a) (vector-of b)) (dot a b))) factors))
; Infinity is no letter, which would cancel out, and what has no value leads to none.
(defun simplified (operator arguments &aux (units (intersection '($inf $minf $infinity $und $ind) arguments))) ; notany takes minutes for a million
  (cond ((null units) (simplifya (cons (list operator) arguments) nil))
        ((intersection '($und $ind) units) '$und)
        (t (let* ((value (simpinf (cons (list operator) arguments)))
                  (is-open (case operator (mtimes (member 0 arguments)) (mexpt (or (eql (car arguments) 1) (eql (cadr arguments) 0))))))
             (if (or is-open (member value '($und $ind))) (refuse "failed") value)))))

(defun need-one-length (lists) (when (cdr (remove-duplicates lists :key 'length)) (refuse "shapes")))
(define |Plus| (&rest terms)
  (need-one-length (remove-if-not 'is-list terms))
  (numbers-together (simplified 'mplus terms)))
(define |Times| (&rest factors)
  (let ((lists (remove-if-not 'is-list factors)))
    (cond ((some 'is-matrix lists) (times (product-of-all (remove-if 'is-list factors)) (product-of-all-lists lists)))
          (t (need-one-length lists) (numbers-together (simplified 'mtimes factors))))))
; A list before a matrix of several rows is a row, and behind that its v^T a column, as in v A v^T.
(defun product-of-all-lists (lists &aux is-row)
  (when (loop for (a b) on lists thereis (and (is-vector a) (is-vector b))) (note "vectors")) ; as in A v w, unlike (A v) w
  (reduce (lambda (a b)
            (let ((is-column (and is-row (is-vector a) (is-matrix b) (= (height-of b) 1))))
              (setq is-row (and (is-vector a) (is-matrix b) (> (height-of b) 1)))
              (if is-column (dot a (cadr b)) (product-of-lists a b))))
          lists))
; A list beside a matrix is a column, as in v^T A v and v v^T, and a row by a column is a number.
(defun product-of-lists (a b)
  (cond ((not (is-list a)) (times a b))
        ((and (is-vector a) (is-matrix b) (= (height-of b) 1) (/= (length a) 2))
         (make-list-of (mapcar (lambda (entry) (times entry (cadr b))) (cdr a))))
        ((and (is-matrix a) (= (height-of a) 1) (is-vector (vector-of b))) (cadr (dot a (vector-of b))))
        (t (dot a b))))
; Between lists these signs are the products of vectors, of which two in a plane have none by ×.
(define |Multiplication| (a b)
  (apply-head (if (and (are-vectors a b) (<= 3 (length a) 4)) '|Cross| '|Times|) (list a b)))
(define |DotOperator| (a b) (if (are-vectors a b) (dot (vector-of a) (vector-of b)) (apply-head '|Times| (list a b))))
(define |Power| (base exponent)
  (cond ((and (is-matrix base) (integerp exponent)) (matrix-power base exponent))
        ((and (is-list base) (eq exponent (variable-of '|T|))) (apply-head '|Transpose| (list base)))
        ((and (is-list base) (is-matrix exponent)) (refuse "shapes"))
        ((is-matrix exponent) (apply-head '|MatrixExp| (list (times (logarithm base) exponent))))
        ((is-matrix base) (matrix-power-by-letter base exponent))
        ((and (is-call exponent 'mlist 'mequal) (not (is-list base))) ; maxima leaves equations there
         (let ((bases (if (and (is-call base 'mequal) (is-call exponent 'mequal)) (cdr base) (make-list (length (cdr exponent)) :initial-element base))))
           (cons (car exponent) (mapcar (lambda (a b) (apply-head '|Power| (list a b))) bases (cdr exponent)))))
        ((and (numberp base) (zerop base) (eql exponent 0)) 1) ; as x^0 is, where x may be 0
        ((and (eql base 0) (has-variables exponent)) (case (lasting-sign exponent) (1) (-1 (refuse "division")) (t (note "convergent"))) 0) ; 0^x for x > 0
        ((and (is-list base) (not (is-list exponent)))
         (make-list-of (mapcar (lambda (entry) (apply-head '|Power| (list entry exponent))) (cdr base))))
        ((is-endless base exponent) (list '(mexpt simp) base exponent))
        (t (let ((value (numbers-together (or (imaginary-root base exponent) (simplified 'mexpt (list base exponent))))))
             (when (has-lost-bars value base exponent) (note "real-roots"))
             value))))
; Maxima takes roots of letters for real numbers, whose |k - sqrt(a - b)|^2 needs no bars.
(defun has-lost-bars (value base exponent &aux (power (list '(mexpt simp) base exponent)))
  (and (has-noun base 'mabs) (not (alike1 value power)) (eq (compare-values value power) 'no)))
; That of 1 - sqrt(2), and of -a^2 - b^2, which maxima takes for 0 where it asks for a sign. It takes sqrt(a) for a size, which is complex for
; a negative a.
(defun imaginary-root (base exponent)
  (and (is-call exponent 'rat) (= (caddr exponent) 2) (not (is-rational base))
       (member (attempted '$sign base) '($neg $nz))
       (let ((value (times (raised '$%i (cadr exponent)) (raised (times -1 base) exponent))))
         (unless (eq (compare-values value (list '(mexpt simp) base exponent)) 'no) value))))
(defun with-imaginary-roots (e)
  (by-rule (lambda (e) (when (is-call e 'mexpt) (imaginary-root (with-imaginary-roots (cadr e)) (caddr e)))) e))
; One with millions of digits stays a power, whose decimals are found without them.
(defun is-endless (base exponent)
  (and (is-rational base) (integerp exponent)
       (let ((number (fraction-from base)))
         (> (* (abs exponent) (+ (integer-length (1- (abs (numerator number)))) (integer-length (1- (denominator number))))) 10000000))))
(defun has-endless-power (e)
  (and (consp e) (or (and (is-call e 'mexpt) (is-endless (cadr e) (caddr e))) (some 'has-endless-power (cdr e)))))

; Complex numbers are written as a sum, as in 2 + 3 I. Roots within roots would double with each of them.
(defun numbers-together (value)
  (if (and (consp value) (not (is-list value)) (involves value '$%i) (not (has-letters value)) (< (size-of value) 60))
      (let* ((sum (attempt ($expand ($rectform value)))) (at (and sum (number-at sum))) (former (and at (number-at value))))
        (if (and at (or (null former) (is-near at former))) sum value)) ; maxima is wrong about the angle of tanh(1 + 2 I)
      value))

; Numbers with roots are written without roots below the line, where that is no longer, also in what a function is given.
; Above one line, twelve fractions such as 1/(1 + cos(1) + sin(1)) have millions of terms: no way has more than two seconds.
(defun tidy-numbers (e &optional is-part-of-number)
  (if (or (atom e) (is-call e 'rat 'factored) (is-long e)) e
      (let* ((is-number (or is-part-of-number (and (not (has-letters e)) (number-at e) (not (has-endless-power e)))))
             (is-sum-or-product (is-call e 'mplus 'mtimes 'mexpt))
             (parts (mapcar (lambda (part) (tidy-numbers part (and is-number is-sum-or-product))) (cdr e)))
             (whole (with-one-root (cond ((and is-number (is-call e 'mexpt) (apply 'imaginary-root parts)))
                                         ((every 'eq parts (cdr e)) e)
                                         ((or is-number is-sum-or-product) (simplifya (cons (list (caar e)) parts) nil))
                                         (t (cons (car e) parts)))))
             (best whole))
        (when (and is-number is-sum-or-product (not is-part-of-number))
          (flet ((form (way) (in-part-of-time (plain (attempted way whole)))))
            (dolist (other (list (let (($algebraic t)) (form '$ratsimp)) (form '$expand) (form '$with_real_roots) (and (has-noun whole '%log) (form '$radcan))))
              (when (and other (< (size-of-number other) (size-of-number best)) (are-same whole other)) (setq best other)))))
        best)))
; Maxima leaves sqrt(2) sqrt(3) - sqrt(6) as it is.
(defun with-one-root (e)
  (let ((roots (and (is-call e 'mtimes) (remove-if-not (lambda (factor) (and (is-radical factor) (integerp (cadr factor)) (= (caddr (caddr factor)) 2))) (cdr e)))))
    (if (null (cdr roots)) e
        (product-of-all (list* (raised (reduce '* roots :key 'cadr) '((rat simp) 1 2))
                               (mapcar (lambda (factor) (if (member factor roots) (raised (cadr factor) (difference (caddr factor) '((rat simp) 1 2))) factor)) (cdr e)))))))
(defun size-of-number (e) (+ (size-of e) (if (has-sum-below e) 10 0)))
(defun has-sum-below (e) (and (consp e) (or (and (is-negative-power e) (is-call (cadr e) 'mplus)) (some 'has-sum-below (cdr e)))))

(define |Sqrt| (x) (apply-head '|Power| (list x '((rat simp) 1 2))))
; The real root, also of negative numbers.
(define |Surd| (x n)
  (let ((root (lambda (positive) (apply-head '|Power| (list positive (number-of (/ 1 n)))))) (size (real-at x)))
    (when (or (eql n 0) (not (integerp n))) (refuse "whole-number" (from-maxima n)))
    (cond ((oddp n) (times (call-of '%signum x) (funcall root (call-of 'mabs x))))
          ((and size (< size 0)) (refuse "nosolution-real"))
          (t (funcall root x)))))
(define |CubeRoot| (x) (apply-head '|Surd| (list x 3)))
(define |Exp| (x) (apply-head '|Power| (list '$%e x)))
; Maxima takes i a for that of e^(i a), which is between -i pi and i pi.
(define |Log| (base &optional (x nil has-base))
  (cond (has-base (quotient-of-logs x base))
        ((and (is-call base 'mexpt) (eq (cadr base) '$%e) (involves base '$%i)) (plus ($realpart (caddr base)) (times '$%i (part-of '$carg base))))
        (t (logarithm base))))
(defun logarithm (x)
  (cond ((eql x 0) (refuse "division"))
        ((is-list x) (make-list-of (mapcar 'logarithm (cdr x))))
        ((and (not (has-variables x)) (< (or (real-at x) 0) 0)) (plus (call-of '%log (times -1 x)) (times '$%i '$%pi)))
        (t (numbers-together (call-of '%log x)))))
; Whole where it is: log(2, 32) is 5.
(defun quotient-of-logs (x base)
  (let* ((quotient (divided (logarithm x) (logarithm base))) (number (and (not (has-variables quotient)) (real-at quotient)))
         (fraction (and number (fraction-from (fraction-of (/ (fround (* number 720720)) 720720))))))
    (if (and fraction (is-near number fraction 1d-13) (< (denominator fraction) 100) (equal (raised base (number-of fraction)) x))
        (number-of fraction)
        quotient)))
(define |Log10| (x) (quotient-of-logs x 10))
(define |Log2| (x) (quotient-of-logs x 2))
(define |ArcTan| (x &optional (y nil both)) (if both (call-of '$atan2 y x) (call-of '%atan x)))
(define |ArcTan2| (y x) (call-of '$atan2 y x))
(mapc 'know-name '(|Degree| |GoldenRatio|))
(setf (get '|Degree| 'constant) (list '|Degree| (divided '$%pi 180))
      (get '|GoldenRatio| 'constant) (list '|GoldenRatio| (divided (plus 1 (raised 5 '((rat simp) 1 2))) 2)))

; Letters are real, so that sqrt(a^2) is |a| in the parts, too. Decimals need no shorter form: that of |e^(-0.4 I) + 0.7 e^(-0.8 I) + …|
; takes seconds.
(defun from-parts (function x &aux (value (mfuncall function (simplest x :ways '($with_real_roots)))))
  (if (and *has-decimals* (not (has-variables value))) value (simplest value)))
(define |Abs| (x)
  (let* ((bars (list '(mabs simp) x)) (value (if (involves x '$%i) (from-parts '$cabs x) (call-of 'mabs x))))
    (if (eq (compare-values value bars) 'no) bars value)))
; Maxima adds up the angles of factors, also beyond a half turn.
(defun part-of (function x)
  (flet ((sure (value) (and (not (eq (compare-values value (list (list function 'simp) x)) 'no)) value)))
    (or (sure (from-parts function x))
        (and (eq function '$carg) (sure (simplest (call-of '$atan2 (part-of '$imagpart x) (part-of '$realpart x)))))
        (refuse "unsure"))))
(define |Re| (x) (part-of '$realpart x))
(define |Im| (x) (part-of '$imagpart x))
(define |Arg| (x) (part-of '$carg x))
(define |Conjugate| (x) (simplest (difference (part-of '$realpart x) (times '$%i (part-of '$imagpart x)))))
(define |ComplexExpand| (x)
  (let ((height (part-of '$imagpart x))) (plus (part-of '$realpart x) (if (is-zero height) 0 (times '$%i height)))))
(define |N| (x &optional digits)
  (when digits
    (setq *digits* (case *has-decimals* ((nil) digits) ((t) (min digits 16)) (t (min digits *has-decimals*))))) ; doubles have no more
  (setq *has-decimals* t)
  x)

; Comparisons: of numbers at once, as of a and a + 1, and 0 < a < b as a pair of them.
(defun compared (operator test terms)
  (let ((pairs (loop for (a b) on terms while b
                     collect (let* ((x (real-at a)) (y (real-at b)) (distance (and (not (and x y)) ($ratsimp (difference a b))))
                                   (step (and distance (real-at (if (has-variables distance) distance (call-of '%signum distance))))))
                               (cond ((and x y) (funcall test x y)) (step (funcall test step 0)) (t (list (list operator 'simp) a b)))))))
    (cond ((member nil pairs) nil)
          ((null (setq pairs (remove t pairs))) t)
          ((cdr pairs) (cons '(mand simp) pairs))
          (t (car pairs)))))
(define |Less| (&rest terms) (compared 'mlessp '< terms))
(define |LessEqual| (&rest terms) (compared 'mleqp '<= terms))
(define |Greater| (&rest terms) (compared 'mgreaterp '> terms))
(define |GreaterEqual| (&rest terms) (compared 'mgeqp '>= terms))

; Whole numbers.

(defun whole (x) (if (integerp x) x (refuse "whole-number" (from-maxima x))))
(define |FactorialPower| (n k)
  (if (< (whole k) 0) (divided 1 (|answer FactorialPower| (difference n k) (- k)))
      (product-of-all (loop for i from 0 below k collect (difference n i)))))
; The polynomials n and 6 have none but 1, which is wrong for the numbers that n may stand for.
(define |GCD| (&rest numbers)
  (let ((other (find-if-not 'integerp numbers))) (when other (refuse "polynomials" (from-maxima other))))
  (reduce 'cl:gcd numbers))
(define |LCM| (&rest numbers) (reduce 'lcm (mapcar 'whole numbers)))
(define |PrimeQ| (n) (and (> (whole n) 1) ($primep n))) ; of -7, too, maxima's own says so
(define |NextPrime| (n) ($next_prime (whole n)))
(define |Prime| (n)
  (unless (< 0 (whole n) 100000) (refuse "toolarge"))
  (let ((prime 1)) (dotimes (i n prime) (setq prime ($next_prime prime)))))
(define |Divisors| (n)
  (when (eql n 0) (refuse "division")) ; each number is one
  (make-list-of (sort (copy-list (cdr (mfuncall '$divisors (whole n)))) '<)))
(define |FactorInteger| (n) ($ifactors (whole n)))
(define |PowerMod| (base exponent modulus) (or ($power_mod (whole base) (whole exponent) (whole modulus)) (refuse "division")))
(define |Mod| (a b)
  (when (eql b 0) (refuse "division"))
  (when (and (is-call a 'rat) (integerp b) (/= (abs b) 1) (= (cl:gcd (caddr a) b) 1)) (note "inverse" (list '|PowerMod| (caddr a) -1 b)))
  (cond ((and (is-rational a) (is-rational b)) (number-of (mod (fraction-from a) (fraction-from b))))
        ((and (is-call a 'mexpt) (every 'integerp (cons b (cdr a)))) ($power_mod (cadr a) (caddr a) b)) ; of millions of digits
        (t (call-of '$mod a b))))
(setf (get '$mod 'head) '|Mod|)
(define |Quotient| (a b) (call-of '$floor (divided a b)))
(define |Beta| (a b)
  (if (and (is-rational a) (is-rational b))
      (simplest (divided (times (call-of '%gamma a) (call-of '%gamma b)) (call-of '%gamma (plus a b))))
      (call-of '$beta a b)))
(define |Fibonacci| (n) ($fib (whole n)))

; What reads shortest is the simplest. A form that has other values somewhere doesn't count.

; Decimals are as long as each other, whatever fractions and roots they come from.
(defun size-of (expression)
  (cond ((and *has-decimals* (is-power-of-number expression)) 1)
        ((integerp expression) (+ 1 (floor (integer-length expression) 10)))
        ((atom expression) 1)
        ((is-call expression 'rat) (+ 1 (size-of (cadr expression)) (size-of (caddr expression))))
        ((is-call expression '%csch '%sech) (+ 3 (size-of (cadr expression)))) ; people write 1/sinh(x)
        ((and (is-call expression 'mtimes) (eql (cadr expression) -1)) (size-of (cons '(mtimes) (cddr expression))))
        ((is-call expression 'mexpt)
         (+ (size-of (cadr expression)) (if (eql (caddr expression) -1) 1 (1+ (size-of (caddr expression))))
            (if (and (is-negative-power expression) (has-quotient (cadr expression))) 6 0)))
        (t (let ((size 1)) (dolist (part (if (is-call expression 'mtimes) (with-powers-collected (cdr expression)) (cdr expression)) size) (incf size (size-of part)))))))

(defun is-power-of-number (e)
  (or (integerp e) (is-call e 'rat) (and (is-call e 'mexpt) (is-power-of-number (cadr e)) (is-power-of-number (caddr e)))))

(defun has-quotient (e) (and (consp e) (or (is-negative-power e) (and (is-call e 'mplus 'mtimes) (some 'has-quotient (cdr e))))))

(defun plain (expression) (attempt (simplifya ($ratdisrep expression) nil)))

; Letters are real numbers: the root of a square is its size.
(defun $with_real_roots (expression) (let (($domain '$real)) (resimplify expression)))

; Some ways never end: what has been found by then is as right. Decimals are no shorter for a long search.
(defun simplest (expression &key (ways '($with_real_roots $ratsimp $factor $radcan $trigsimp)) deep
                 &aux (*longest-search* (if *has-decimals* (min *longest-search* (* 2 internal-time-units-per-second)) *longest-search*)))
  (cond ((is-call expression 'mlist 'mequal)
         (cons (car expression) (mapcar (lambda (part) (simplest part :ways ways :deep deep)) (cdr expression))))
        ((atom expression) expression)
        ((is-call expression 'rat) expression)
        (t (let ((best expression) (size (size-of expression)) (seen (list expression)))
             (labels ((look (candidate)
                        (when (and candidate (not (member candidate seen :test 'alike1)))
                          (push candidate seen)
                          (when (and (< (size-of candidate) size) (are-same expression candidate))
                            (if (and (involves candidate '$%i) (not (involves expression '$%i)))
                                (look (plain (attempted '$ratsimp ($in_parts candidate)))) ; 2/(e^(I x) + e^(-I x)) is 1/cos(x)
                                (setq best candidate size (size-of candidate)))))))
               (in-time
                 (dolist (way ways) (look (plain (attempted way expression))))
                 (look (with-powers-inside best))
                 (when deep
                   (dolist (way '($with_factored_roots $trigexpand $trigreduce $by_factorials $exponentialize $logcontract $rootscontract $expand $hyperbolic $in_parts))
                     (let ((other (attempt (resimplify (plain (attempted way expression))))))
                       (look other)
                       (when (and other (< (size-of other) 1000)) ; sin(314 t) is a sum of powers up to the 314th, too
                         (dolist (next ways) (look (plain (attempted next other)))))))
                   (dolist (way ways) (look (plain (attempted way best))))
                   ; (sin(v)^2 + cos(v)^2) (a + b cos(u))^2 as a whole becomes a longer sum.
                   (when (is-call best 'mtimes) (look (with-parts (lambda (factor) (shortest factor '($trigsimp))) best))))))
             best))))

; 201^n/(201^n - 200^n) is 1/(1 - (200/201)^n), a number also where 201^n is beyond all of them.
(defun with-powers-inside (e)
  (if (not (has-number-raised e)) e
      (let* ((parts (mapcar 'with-powers-inside (cdr e))) (powers (and (is-call e 'mtimes) (remove-if-not 'is-number-raised parts)))
             (sum (and powers (find-if (lambda (part) (has-numbers-raised (if (is-inverse part) (cadr part) part))) parts))))
        (flet ((inside (power sum) (sum-of-all (mapcar (lambda (term) (times power term)) (cdr sum)))))
          (if (null sum) (simplifya (cons (list (caar e)) parts) nil)
              (let ((power (product-of-all powers)))
                (apply 'times (if (is-inverse sum) (raised (inside (raised power -1) (cadr sum)) -1) (inside power sum))
                       (remove sum (set-difference parts powers)))))))))
(defun has-number-raised (e) (and (consp e) (or (is-number-raised e) (some 'has-number-raised (cdr e)))))
(defun has-numbers-raised (sum) (and (is-call sum 'mplus) (> (count-if 'has-number-raised (cdr sum)) 1)))
(defun is-inverse (e) (and (is-call e 'mexpt) (eql (caddr e) -1)))

; Exponentials that make a hyperbolic function. Numbers alone take 1 + e^-x for coth(x) where x > 100.
(defun $hyperbolic (expression)
  (let ((ratio nil))
    (dolist (function '(%tanh %coth %sinh %cosh) ratio)
      (dolist (variable (variables-in expression))
        (let ((candidate (call-of function variable)))
          (when (and (are-same expression candidate) (eql 0 (plain (attempted '$ratsimp ($exponentialize (difference expression candidate))))))
            (setq ratio candidate)))))))

(defun $in_parts (expression) (and (involves expression '$%i) ($trigreduce ($rectform expression))))

; The root of x^2 - 6 x + 9 is |x - 3|.
(defun $with_factored_roots (e)
  (let ((other (by-rule (lambda (e) (when (and (is-radical e) (is-call (cadr e) 'mplus)) ($with_real_roots (raised ($factor (cadr e)) (caddr e))))) e)))
    (unless (alike1 e other) other)))

; Gamma(a + 1)/Gamma(a) is a, as (n + 1)!/n! is n + 1.
(defun $by_factorials (expression)
  (let ((short ($minfactorial ($makefact expression))))
    (if (has-noun expression '%gamma '$beta) ($makegamma short) short)))

(defun simplified-with (options x) (with-options options (with-letters-for (calls-beside nil x) 'simplest x :deep t)))
(define |Simplify| (x &rest options) (simplified-with options x))
(define |FullSimplify| (x &rest options) (simplified-with options x))
; The faster way is for polynomials. Logarithms of products are sums of others where it is known what is positive.
(define |Expand| (x)
  (if (every (lambda (variable) (is-polynomial x variable)) (variables-in x))
      (plain ($ratexpand x))
      (let* ((sums (and (has-noun x '%log) (let (($logexpand '$super)) (resimplify x)))) ($expop 1000) ($expon 1000))
        (rewritten '$expand (if (and sums (are-same x sums)) sums x)))))
(define |Factor| (x) (if (and (integerp x) (> (abs x) 1)) (factored-number x) (rewritten '$factor x)))
; 360 = 2^3 3^2 5 stays written so.
(defun factored-number (n)
  (let ((factors (mapcar 'cdr (cdr ($ifactors (abs n))))))
    (if (and (null (cdr factors)) (eql (cadar factors) 1)) n
        (cons '(factored) (append (when (< n 0) '(-1)) (mapcar (lambda (factor) (if (eql (cadr factor) 1) (car factor) (cons '(mexpt) factor))) factors))))))
; Maxima's ways make -ln(x) of ln(1/x), and x of arcsin(sin(x)).
(defun rewritten (way x) (let ((other (funcall way x))) (if (eq (compare-values x other) 'no) x other)))
(define |Together| (x) (rewritten (lambda (x) ($factor ($ratsimp x))) x))
(define |Cancel| (x) (rewritten '$ratsimp x))
(define |Apart| (x &optional variable)
  (let ((by (or variable (car (last (variables-in x)))))) (if by ($partfrac x by) x)))
(define |Collect| (x variable) (by-distance 'collected x variable))
(defun collected (x variable)
  (let* ((whole ($expand x)) (highest (and (is-polynomial whole variable) ($hipow whole variable))))
    (if (and (integerp highest) (< highest 1000))
        (let ((terms (loop for power from highest downto 0
                           for factor = ($factor ($ratcoef whole variable power))
                           unless (eql factor 0) collect (times factor (raised variable power)))))
          (if (cdr terms) (cons '(written) terms) (car terms)))
        x)))
(defun is-polynomial (x variable &optional (exponents '(integer 0)))
  (cond ((or (atom x) (freeof variable x)) t)
        ((is-call x 'mplus 'mtimes) (every (lambda (part) (is-polynomial part variable exponents)) (cdr x)))
        ((is-call x 'mexpt) (and (typep (caddr x) exponents) (is-polynomial (cadr x) variable exponents)))))
(defun is-polynomial-fraction (x variable) (is-polynomial x variable 'integer))
(define |TrigExpand| (x) (let (($trigexpandtimes t)) (rewritten (lambda (x) ($expand ($trigexpand x))) x)))
(define |TrigReduce| (x) (rewritten '$trigreduce x))
(define |Numerator| (x) ($num x))
(define |Denominator| (x) ($denom x))
; Of a series those terms that it has up to this power: O(x)^3 says nothing of x^2, but all of x^3. Below a line, 4 x + pi x is a product.
(defun terms-up-to (power x variable)
  (let ((whole (by-rule (lambda (e) (when (and (is-negative-power e) (is-call (cadr e) 'mplus)) (raised ($factor (cadr e)) (caddr e)))) ($expand x))))
    (if (not (has-noun whole '$order)) whole
        (sum-of-all
          (remove-if (lambda (term)
                       (let ((order (power-of (list '($order simp) variable) term)))
                         (cond ((not (has-noun term '$order)) nil)
                               ((and (> order 0) (< power (+ order (power-of variable term)))) t)
                               (t (refuse "unsure")))))
                     (terms-in whole))))))
; The sum itself where the variable stands in powers alone. What (1 + x)^n has of x^2 nobody has written out.
(defun sum-of-powers (sum variable)
  (dolist (term (terms-in sum) sum)
    (unless (freeof variable (divided term (raised variable ($hipow term variable)))) (refuse "unsure"))))
; In powers of z - pi, z is pi + h: maxima would take pi for z - h.
(defun by-distance (function x variable)
  (let* ((letter (find-if (lambda (v) (freeof v (difference variable v))) (variables-in variable)))
         (place (and letter (difference letter variable))) (distance (letter-for (list variable))))
    (if (member place '(nil 0)) (funcall function x variable)
        (put-letter distance variable (funcall function (maxima-substitute (plus distance place) letter x) distance)))))
(define |Coefficient| (x variable &optional (power 1))
  (let ((found (by-distance (lambda (x h)
                              (let ((terms (terms-in (sum-of-powers (terms-up-to power x h) h)))) ; sqrt(x) is none with x^0
                                ($ratcoef (sum-of-all (remove-if (lambda (term) (and (integerp power) (not (integerp ($hipow term h))))) terms))
                                          h power)))
                            x variable)))
    (if (and (is-zero found) (has-variables power)) (whole power) found))) ; x^k may be among those of (1 + x)^5
(define |Exponent| (x variable) (by-distance (lambda (x h) ($hipow (sum-of-powers ($expand x) h) h)) x variable))
(define |CoefficientList| (x variable)
  (by-distance (lambda (x h)
                 (let* ((highest (whole ($hipow ($expand x) h))) (whole (terms-up-to highest x h)))
                   (unless (is-polynomial whole h) (refuse "unsure")) ; 1/x + x^2 has terms that no list tells
                   (make-list-of (loop for power from 0 to highest collect ($ratcoef whole h power)))))
               x variable))
; Nothing remains of a constant: maxima takes 5 and 3 for whole numbers.
(defun parts-of-quotient (a b variable) (if (freeof variable b) (list (divided a b) 0) (mapcar 'plain (cdr ($divide a b variable)))))
(define |PolynomialQuotient| (a b variable) (car (parts-of-quotient a b variable)))
(define |PolynomialRemainder| (a b variable) (cadr (parts-of-quotient a b variable)))
; Of x^2 - 2 and x - sqrt(2) maxima's other ways see no common factor.
(define |PolynomialGCD| (&rest polynomials) (let (($algebraic t) ($gcd '$subres)) (reduce '$gcd polynomials)))

; Assumptions -> a > 0 holds for one calculation.
(defmacro with-options (options &body body)
  `(let ((*assumptions* *assumptions*) (*answered* *answered*))
     (attempted '$supcontext (gensym))
     (unwind-protect (progn (take-options ,options) ,@body) (attempted '$killcontext $context))))
(defun take-options (options)
  (dolist (option options)
    (cond ((number-at option) (refuse "condition" (from-maxima option)))
          ((not (is-call option 'rule)) (suppose (from-maxima option)))
          ((eq (cadr option) (variable-of '|Assumptions|)) (suppose (from-maxima (caddr option))))
          ((not (eq (cadr option) (variable-of '|Direction|))) (refuse "unknown" (from-maxima (cadr option)))))))
(know-name '|Assumptions|)

(define |Rule| (from to) (list '(rule simp) from to))

; That of an integral which is written by error functions of complex numbers.
(defun without-needless-i (e)
  (let ((real (and (involves e '$%i) (in-time (real-form ($expand e)))))) (if (and real (not (involves real '$%i)) (are-same e real)) real e)))
(defun has-noun (e &rest nouns) (and (consp e) (or (member (caar e) nouns) (some (lambda (part) (apply 'has-noun part nouns)) (cdr e)))))

; For ways that never change a value, or whose results can be told to be right.
(defun shortest (expression ways &optional is-right)
  (let ((best expression) (size (size-of expression)))
    (when (or is-right (< size 200))
      (dolist (way ways)
        (let ((other (plain (attempted way expression))))
          (when (and other (< (size-of other) size) (or (null is-right) (funcall is-right other))) (setq best other size (size-of other))))))
    best))
